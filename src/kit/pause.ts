export const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms))

/** Until the next frame shows, or the app hides: then it draws none. */
export const untilPainted = (): Promise<void> =>
  new Promise((resolve) => {
    if (document.hidden) return resolve()
    const end = () => {
      document.removeEventListener('visibilitychange', end)
      resolve()
    }
    document.addEventListener('visibilitychange', end)
    requestAnimationFrame(() => setTimeout(end))
  })

const IDLE_PAUSE = 300

/** For what may come at any time. iOS can't tell when it is idle: there only the pause counts. */
export async function untilIdle(): Promise<void> {
  await pause(IDLE_PAUSE)
  if ('requestIdleCallback' in window) await new Promise((resolve) => requestIdleCallback(resolve))
}

/** One after another, each when the phone is idle again. A failed one doesn't end the others. */
export async function runWhileIdle(tasks: (() => unknown)[], isNeeded = () => true): Promise<void> {
  for (const task of tasks) {
    await untilIdle()
    if (!isNeeded()) return
    await Promise.resolve()
      .then(task)
      .catch(() => {})
  }
}
