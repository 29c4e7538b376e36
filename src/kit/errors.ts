import { logger } from './log'

const log = logger('[Kit]')
let report: (error: unknown) => void = log.error

/** Errors that the platform itself meets: in a page's hook, in a listener, outside of any call. */
export function onPlatformError(handle: typeof report): void {
  report = handle
}

const reportPlatformError = (error: unknown) => attempt(() => report(error))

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

/** Runs what must not stop its caller, nor be reported: what reports errors itself would come to no end. */
export function attempt<T>(run: () => T, note: (error: unknown) => void = log.error): T | undefined {
  try {
    return run()
  } catch (error) {
    note(error)
    return undefined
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
