/** What every navigation tells its caller. */
interface Told {
  success?: (answer: never) => void
  fail?: (failure: { errMsg: string }) => void
}

const INTERVAL = 200

/**
 * Repeats a navigation until it has succeeded or is no longer wanted: the guard may drop it, and one that was accepted
 * may still fail, because another page came first. `fail` hears only of an address of no page, which never succeeds.
 * Answers a function that gives up.
 * `insist(guardedReLaunch, { url })`
 */
export function insist<const Options extends Told>(
  navigate: (options: Options) => boolean | void,
  options: Options,
  isWanted: () => boolean = () => true,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isGivenUp = false
  const tryAgain = () => void (timer = setTimeout(attempt, INTERVAL))

  function attempt(): void {
    if (isGivenUp || !isWanted()) return
    const isAccepted = navigate({
      ...options,
      fail: (failure: { errMsg: string }) => {
        if (failure.errMsg.includes('not found')) options.fail?.(failure)
        else tryAgain()
      },
    })
    if (isAccepted === false) tryAgain()
  }

  attempt()
  return () => {
    isGivenUp = true
    clearTimeout(timer)
  }
}
