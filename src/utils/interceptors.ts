import { askPlugin, tellPlugin } from '@/kit/ask-plugin'
import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { intercept, type Navigation, pageList, parseAddress } from '@/kit/pages'
import { analytics } from './analytics'
import { type ErrorRecord, setErrorReporter } from './global-error'
import { hasPrivacyConsent } from './privacy-consent'

const log = logger('[Interceptors]')
const NAVIGATIONS: Navigation[] = ['navigateTo', 'redirectTo', 'reLaunch', 'switchTab', 'navigateBack']

/** Drops toasts that ask for real-name verification: a dialog does that. */
export function installToastFilter(): void {
  intercept<{ title: string }>('showToast', {
    invoke: ({ title }) => !title.replace(/\s/g, '').includes('实名认证'),
  })
}

/** Runs `beforePicker` before every system picker, so that the app lock ignores the return. */
export function watchPickers(beforePicker: () => void): void {
  for (const chooser of ['chooseImage', 'chooseVideo', 'chooseMedia'])
    intercept(chooser, { invoke: beforePicker })
}

const SECRET_KEYS = new Set([
  'code',
  'phone',
  'realName',
  'idCard',
  'payload',
  'currentRegion',
  'locationData',
])
const ADDRESS_KEYS = new Set(['redirect', 'nextUrl', 'targetUrl'])

/** A page's address for analytics, without codes, names, numbers and names of vault files. */
function maskedPath(route: string, query: Readonly<Record<string, string>>): string {
  const entries = Object.entries(query)
  if (!entries.length || route.startsWith('pages/vault/')) return route
  const pairs = entries.map(([key, value]) => {
    if (SECRET_KEYS.has(key) || /token/i.test(key)) return `${key}=***`
    return `${key}=${ADDRESS_KEYS.has(key) ? value.split(/\?|%3F/i)[0] : value}`
  })
  return `${route}?${pairs.join('&')}`
}

interface NavigationContext {
  method: Navigation
  fromPath: string
  fromFullPath: string
  toPath: string
  toFullPath: string
  delta: number
  pageStackDepthBefore: number
  pageStackDepthTarget: number
  triggeredAt: number
  /** The same time by `performance.now()`. */
  startedAt: number
}

export function buildNavigationContext(
  method: Navigation,
  { url = '', delta = 1 }: { url?: string; delta?: number },
): NavigationContext {
  const pages = pageList()
  const top = pages.at(-1)
  const depth = pages.length
  const target = method === 'navigateBack' ? pages[Math.max(0, depth - 1 - delta)] : parseAddress(url)
  const depths: Record<Navigation, number> = {
    navigateTo: depth + 1,
    redirectTo: depth,
    reLaunch: 1,
    switchTab: 1,
    navigateBack: Math.max(1, depth - delta),
  }
  return {
    method,
    fromPath: top?.route ?? '',
    fromFullPath: top ? maskedPath(top.route, top.query) : '',
    toPath: target?.route ?? '',
    toFullPath: target ? maskedPath(target.route, method === 'navigateBack' ? {} : target.query) : '',
    delta,
    pageStackDepthBefore: depth,
    pageStackDepthTarget: depths[method],
    triggeredAt: Date.now(),
    startedAt: performance.now(),
  }
}

export function trackNavigationAction(
  context: NavigationContext,
  result: 'success' | 'fail',
  answer?: { errMsg?: string },
): void {
  analytics.track('navigationAction', {
    navigation_type: context.method,
    navigation_result: result,
    from_path: context.fromPath,
    from_full_path: context.fromFullPath,
    to_path: context.toPath,
    to_full_path: context.toFullPath,
    delta: context.delta,
    page_stack_depth_before: context.pageStackDepthBefore,
    page_stack_depth_target: context.pageStackDepthTarget,
    triggered_at: context.triggeredAt,
    intercepted_by: 'page_interceptor',
    err_msg: answer?.errMsg ?? '',
    duration: Math.round(performance.now() - context.startedAt),
  })
}

export function trackNavigations(): void {
  for (const method of NAVIGATIONS) {
    let pending: NavigationContext | undefined
    const end = (result: 'success' | 'fail') => (answer?: unknown) => {
      if (pending) trackNavigationAction(pending, result, answer as { errMsg?: string })
    }
    intercept<{ url?: string; delta?: number }>(method, {
      invoke: (options) => void (pending = buildNavigationContext(method, options)),
      success: end('success'),
      fail: end('fail'),
      complete: () => (pending = undefined),
    })
  }
}

const SAME_REPORT_TIME = 2000
const reportedAt = new Map<string, number>()

const writeLine = (level: 'i' | 'w' | 'e') => (tag: string, text: string) => {
  if (hasPrivacyConsent()) tellPlugin('Bugly-Crash', 'log', level, tag, text)
}

/** Log lines that are sent with crash reports. */
export const crashLogger = { info: writeLine('i'), warn: writeLine('w'), error: writeLine('e') }

export function reportCrashException(message: string, stack = '', extra = ''): void {
  if (hasPrivacyConsent()) void askPlugin('Bugly-Crash', 'reportCaughtException', [message, stack, extra])
}

function reportOnce(record: ErrorRecord, source: 'reporter' | 'event'): void {
  const { type, message, pagePath, stack, timestamp, extra = {} } = record
  const now = performance.now()
  for (const [signature, at] of reportedAt) if (now - at > SAME_REPORT_TIME) reportedAt.delete(signature)
  const signature = JSON.stringify({ type, message, pagePath, stack, timestamp })
  if (reportedAt.has(signature)) return
  reportedAt.set(signature, now)
  try {
    crashLogger.error('GlobalError', `${type}: ${message}`)
    reportCrashException(message, stack, JSON.stringify({ type, pagePath, timestamp, extra, source }))
  } catch (error) {
    log.warn('a crash report was not sent:', error)
  }
}

/** Each error arrives twice, from the reporter and the bus; send it once. */
export function installCrashReporter(): void {
  setErrorReporter((record) => reportOnce(record, 'reporter'))
  bus.on('app:global-error-reported', (record) => {
    if (record.message && record.type) reportOnce(record, 'event')
  })
}
