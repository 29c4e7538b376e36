import { intercept, type Navigation, pageList, parseAddress } from '@/kit/pages'
import { analytics } from './analytics'

const NAVIGATIONS: Navigation[] = ['navigateTo', 'redirectTo', 'reLaunch', 'switchTab', 'navigateBack']

/** Drops toasts that ask for real-name verification: a dialog does that. */
export function installToastFilter(): void {
  intercept<{ title: string }>('showToast', {
    invoke: ({ title }) => !title.includes('实名认证'),
  })
}

/** Parameters with the user's own words. `HARMLESS` can't recognise a single word, so list them here. */
const SECRET_KEYS = new Set(['code', 'phone', 'realName', 'idCard', 'text', 'keyword', 'currentRegion'])
const ADDRESS_KEYS = new Set(['redirect', 'nextUrl', 'targetUrl'])
/** An id, a flag or a word of the app's own. Anything else may be what the user has written. */
const HARMLESS = /^[\w-]*$/

/** A page's address for analytics, without codes, phone numbers and anything that the user has written. */
function maskedPath(route: string, query: Readonly<Record<string, string>>): string {
  const entries = Object.entries(query)
  if (!entries.length || route.startsWith('pages/vault/')) return route
  const pairs = entries.map(([key, value]) => {
    if (ADDRESS_KEYS.has(key)) return `${key}=${value.split(/\?|%3F/i)[0]}`
    const isSecret = SECRET_KEYS.has(key) || /token/i.test(key) || !HARMLESS.test(value)
    return `${key}=${isSecret ? '***' : value}`
  })
  return `${route}?${pairs.join('&')}`
}

/** What analytics learns of a navigation at its start. */
function describeNavigation(method: Navigation, { url = '', delta = 1 }: { url?: string; delta?: number }) {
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
    navigation_type: method,
    from_path: top?.route ?? '',
    from_full_path: top ? maskedPath(top.route, top.query) : '',
    to_path: target?.route ?? '',
    to_full_path: target ? maskedPath(target.route, method === 'navigateBack' ? {} : target.query) : '',
    delta,
    page_stack_depth_before: depth,
    page_stack_depth_target: depths[method],
    triggered_at: Date.now(),
    intercepted_by: 'page_interceptor',
  }
}

export function trackNavigations(): void {
  for (const method of NAVIGATIONS) {
    let pending: ReturnType<typeof describeNavigation> | undefined
    let startedAt = 0
    const end = (navigation_result: 'success' | 'fail') => (answer?: unknown) => {
      if (!pending) return
      const { errMsg: err_msg = '' } = (answer ?? {}) as { errMsg?: string }
      const duration = Math.round(performance.now() - startedAt)
      analytics.track('navigationAction', { ...pending, navigation_result, err_msg, duration })
    }
    intercept<{ url?: string; delta?: number }>(method, {
      invoke(options) {
        pending = describeNavigation(method, options)
        startedAt = performance.now()
      },
      success: end('success'),
      fail: end('fail'),
      complete: () => (pending = undefined),
    })
  }
}
