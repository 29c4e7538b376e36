import { logger } from './log'

/** Errors that nobody handled, each by one road: the app installs the ends of these roads at its start. */
export interface ErrorRoads {
  /** An error raised by the platform itself, in a page's hook or in a listener. */
  platform: (error: unknown) => void
}

const log = logger('[Kit]')
let roads: ErrorRoads | undefined

export function onPlatformError(handle: ErrorRoads['platform']): void {
  roads = { platform: handle }
}

export function reportPlatformError(error: unknown): void {
  if (!roads) return log.error(error)
  try {
    roads.platform(error)
  } catch (failure) {
    log.error(failure)
  }
}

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

/** Promises rejected without a handler. Returning true from `handle` suppresses the engine's own report. */
export function onUnhandledRejection(handle: (reason: unknown) => boolean): void {
  window.addEventListener('unhandledrejection', (event) => {
    if (handle(event.reason ?? event)) event.preventDefault()
  })
}

window.addEventListener('error', (event) => {
  if (event.error ?? event.message) reportPlatformError(event.error ?? event.message)
})
