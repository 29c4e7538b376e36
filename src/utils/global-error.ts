import type { App } from 'vue'
import { askPlugin, tellPlugin } from '@/kit/ask-plugin'
import { onPlatformError, onUnhandledRejection } from '@/kit/errors'
import { logger } from '@/kit/log'
import { pageList } from '@/kit/pages'
import { hasPrivacyConsent } from './privacy-consent'

const log = logger('[GlobalError]')

const writeLine = (level: 'i' | 'w' | 'e') => (tag: string, text: string) => {
  if (hasPrivacyConsent()) tellPlugin('Bugly-Crash', 'log', level, tag, text)
}

/** Log lines that are sent with crash reports. */
export const crashLogger = { info: writeLine('i'), warn: writeLine('w'), error: writeLine('e') }

export function reportCrashException(message: string, stack = '', extra = ''): void {
  if (hasPrivacyConsent()) void askPlugin('Bugly-Crash', 'reportCaughtException', [message, stack, extra])
}

/** All errors that no other code has handled come here, once each: into the log and to the crash reports. */
function report(error: unknown, type: 'promise' | 'network' | 'component', extra: object = {}): void {
  const { message, errMsg, stack } = (error ?? {}) as { message?: string; errMsg?: string; stack?: string }
  const text = message ?? errMsg ?? String(error)
  const pagePath = pageList().at(-1)?.route ?? ''
  log.error(`${type.toUpperCase()}: ${text}`, pagePath, stack, extra)
  crashLogger.error('GlobalError', `${type}: ${text}`)
  reportCrashException(text, stack, JSON.stringify({ type, pagePath, timestamp: Date.now(), extra }))
}

export const reportNetworkError = (message: string, url: string): void =>
  report(new Error(message), 'network', { url })

/** Registers the handlers for component, promise and platform errors. */
export function setupGlobalErrorHandler(app: App): void {
  app.config.errorHandler = (error, component, errorInfo) => {
    const componentName = component?.$options.name ?? component?.$options.__name ?? 'Unknown'
    report(error, 'component', { componentName, errorInfo })
  }
  onUnhandledRejection((reason) => {
    report(reason, 'promise')
    return true
  })
  onPlatformError((error) => report(error, 'promise'))
}
