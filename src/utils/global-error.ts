import type { App } from 'vue'
import { bus } from '@/kit/bus'
import { onPlatformError, onUnhandledRejection, runAndLog } from '@/kit/errors'
import { logger } from '@/kit/log'
import { pageList } from '@/kit/pages'

export interface ErrorRecord {
  message: string
  stack?: string
  type: 'promise' | 'network' | 'component'
  timestamp: number
  pagePath: string
  extra?: Record<string, string>
}

declare module '@/kit/bus' {
  interface BusEvents {
    'app:global-error-reported': ErrorRecord
  }
}

const log = logger('[GlobalError]')
let report: ((record: ErrorRecord) => void) | undefined

export function setErrorReporter(reporter: typeof report): void {
  report = reporter
}

/** All errors that no other code has handled come here. */
export function handleGlobalError(record: ErrorRecord): void {
  const { type, message, pagePath, stack, extra = {} } = record
  const details = [pagePath, stack, Object.keys(extra).length ? JSON.stringify(extra) : '']
  log.error(`${type.toUpperCase()}: ${message}`, ...details.filter(Boolean))
  runAndLog(() => report?.(record))
  runAndLog(() => bus.emit('app:global-error-reported', record))
}

function topRoute(): string {
  try {
    return pageList().at(-1)?.route ?? ''
  } catch {
    return ''
  }
}

function createErrorRecord(
  error: unknown,
  type: ErrorRecord['type'],
  extra?: ErrorRecord['extra'],
): ErrorRecord {
  const { message, errMsg, stack } = (error ?? {}) as { message?: string; errMsg?: string; stack?: string }
  return {
    message: message ?? errMsg ?? String(error),
    stack,
    type,
    timestamp: Date.now(),
    pagePath: topRoute(),
    extra,
  }
}

export const reportNetworkError = (message: string, call: { url: string; method: string }): void =>
  handleGlobalError(createErrorRecord(new Error(message), 'network', call))

/** Registers the handlers for component, promise and platform errors. */
export function setupGlobalErrorHandler(app: App): void {
  app.config.errorHandler = (error, component, errorInfo) => {
    const componentName = component?.$options.name ?? component?.$options.__name ?? 'Unknown'
    handleGlobalError(createErrorRecord(error, 'component', { componentName, errorInfo }))
  }
  onUnhandledRejection((reason) => {
    handleGlobalError(createErrorRecord(reason, 'promise'))
    return true
  })
  onPlatformError((error) => {
    const { message, errMsg, stack } = (error ?? {}) as { message?: string; errMsg?: string; stack?: string }
    const text = typeof error === 'string' ? error : (message ?? errMsg ?? 'Unknown Native Error')
    handleGlobalError(createErrorRecord({ message: text, stack }, 'promise'))
  })
  log.info('error handlers registered')
}
