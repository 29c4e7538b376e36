import { logger } from './log'

const log = logger('[Kit]')
let report: (error: unknown) => void = log.error

/** Sets the handler for errors of the platform: in a page's hook, in a listener, outside of any call. */
export function onPlatformError(handle: typeof report): void {
  report = handle
}

const reportPlatformError = (error: unknown) => runAndLog(() => report(error))

/** Runs a hook or listener of the app and reports its error, so that its caller and the other listeners go on. */
export function runAndReport<A extends unknown[], R>(run: (...args: A) => R, ...args: A): R | undefined {
  try {
    const result = run(...args)
    if (result instanceof Promise) result.catch(reportPlatformError)
    return result
  } catch (error) {
    reportPlatformError(error)
    return undefined
  }
}

/** Runs and only logs an error, after `context`. For code that reports errors: reporting there would loop. */
export function runAndLog<T>(
  run: () => T,
  writeLog: (...parts: unknown[]) => void = log.error,
  ...context: unknown[]
): T | undefined {
  try {
    return run()
  } catch (error) {
    writeLog(...context, error)
    return undefined
  }
}

/** Calls `handle` for promises rejected without a handler. If it returns true, the browser doesn't log the error. */
export function onUnhandledRejection(handle: (reason: unknown) => boolean): void {
  window.addEventListener('unhandledrejection', (event) => {
    if (handle(event.reason ?? event)) event.preventDefault()
  })
}

window.addEventListener('error', ({ error, message }) => {
  if (error ?? message) reportPlatformError(error ?? message)
})

/** For tests of crash reports: the browser meets a mistake in a script, outside of any handler. */
export function causeSyntaxError(): void {
  const script = document.createElement('script')
  script.text = 'const = 1'
  document.head.append(script)
  script.remove()
}
