import { logger } from './log'

const log = logger('[Kit]')
let report: (error: unknown) => void = log.error

/** Errors that the platform itself meets: in a page's hook, in a listener, outside of any call. */
export function onPlatformError(handle: typeof report): void {
  report = handle
}

const reportPlatformError = (error: unknown): void => attempt(() => report(error))

/** Runs a hook or listener of the app: when it throws, neither its caller nor its neighbours stop. */
export function shielded<A extends unknown[], R>(run: (...args: A) => R, ...args: A): R | undefined {
  try {
    const result = run(...args)
    if (result instanceof Promise) result.catch(reportPlatformError)
    return result
  } catch (error) {
    reportPlatformError(error)
    return undefined
  }
}

/** Runs what reports errors itself: its own are only logged, or there would be no end. */
export function attempt(run: () => void): void {
  try {
    run()
  } catch (error) {
    log.error(error)
  }
}

/** Promises rejected without a handler. Returning true from `handle` suppresses the engine's own report. */
export function onUnhandledRejection(handle: (reason: unknown) => boolean): void {
  window.addEventListener('unhandledrejection', (event) => {
    if (handle(event.reason ?? event)) event.preventDefault()
  })
}

window.addEventListener('error', ({ error, message }) => {
  if (error ?? message) reportPlatformError(error ?? message)
})
