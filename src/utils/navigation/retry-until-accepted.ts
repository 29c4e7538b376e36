/** The callbacks of a navigation. */
interface Callbacks {
  success?: (answer: never) => void
  fail?: (failure: { errMsg: string }) => void
}

const RETRY_DELAY = 200

/**
 * Repeats a navigation until it succeeds or `isWanted` returns false: the guard may ignore it, or another page may
 * come first. `fail` is called only if the page doesn't exist. Returns a function that cancels.
 * `retryUntilAccepted(guardedReLaunch, { url })`
 */
export function retryUntilAccepted<const Options extends Callbacks>(
  navigate: (options: Options) => boolean | void,
  options: Options,
  isWanted: () => boolean = () => true,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isCancelled = false
  const scheduleRetry = () => void (timer = setTimeout(tryOnce, RETRY_DELAY))

  function tryOnce(): void {
    if (isCancelled || !isWanted()) return
    const isAccepted = navigate({
      ...options,
      fail: (failure: { errMsg: string }) => {
        if (failure.errMsg.includes('not found')) options.fail?.(failure)
        else scheduleRetry()
      },
    })
    if (isAccepted === false) scheduleRetry()
  }

  tryOnce()
  return () => {
    isCancelled = true
    clearTimeout(timer)
  }
}
