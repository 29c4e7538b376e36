import {
  type BackOptions,
  type Callbacks,
  navigateBack,
  navigateTo,
  type Navigation,
  type OpenOptions,
  pageList,
  pageShowCount,
  pageState,
  redirectTo,
  reLaunch,
  type ReplaceOptions,
} from '@/kit/pages'
import { toastHelper } from '@/utils/toast'
import type { PageUrl } from './pages'

export { onPageLoad, pageUrl, type PageQueries, type PageUrl, type Route } from './pages'

/**
 * All navigation goes through here. While one navigation runs no other can start, and the same one can't be repeated
 * at once, unless the page has come back: a double tap opens a page once.
 */
export interface GuardOptions {
  cooldown?: number
  lockTimeout?: number
  /** Navigations with the same key count as repeated; by default operation and target. */
  dedupeKey?: string
  /** Each page has its own lock; the App uses 'app'. */
  scope?: 'app'
}

const COOLDOWN = 800
const LOCK_TIMEOUT = 1500
const HOME: PageUrl = '/pages/home/index'

interface Guard {
  release?: ReturnType<typeof setTimeout>
  lastKey: string
  lastAt: number
  showCount: number
}

const guardOf = (scope?: 'app') =>
  pageState<Guard>('navigation-guard', () => ({ lastKey: '', lastAt: 0, showCount: 0 }), scope)

function unlock(guard: Guard): void {
  clearTimeout(guard.release)
  guard.release = undefined
}

/** Returns false if the navigation was ignored; then none of its callbacks run. */
export function runNavigationAction(
  operation: Navigation,
  target: string,
  action: (unlock: () => void) => void,
  { cooldown, lockTimeout, dedupeKey, scope }: GuardOptions = {},
): boolean {
  const guard = guardOf(scope)
  const showCount = scope ? 0 : pageShowCount()
  if (guard.showCount !== showCount) resetNavigationLock(scope)
  guard.showCount = showCount
  const key = dedupeKey || `${operation}:${target}`
  const isRepeated = key === guard.lastKey && performance.now() - guard.lastAt < (cooldown || COOLDOWN)
  if (guard.release || isRepeated) return false
  guard.lastKey = key
  guard.lastAt = performance.now()
  const release = setTimeout(() => unlock(guard), lockTimeout || LOCK_TIMEOUT)
  guard.release = release
  // A late end of this navigation must not release the next lock.
  action(() => {
    if (guard.release === release) unlock(guard)
  })
  return true
}

function withUnlock<O extends Callbacks<never>>(options: O, unlock: () => void): O {
  return {
    ...options,
    complete: () => {
      options.complete?.()
      unlock()
    },
  }
}

const guarded =
  <O extends OpenOptions | ReplaceOptions>(operation: Navigation, navigate: (options: O) => void) =>
  (options: O & { url: PageUrl } & GuardOptions): boolean =>
    runNavigationAction(operation, options.url, (unlock) => navigate(withUnlock(options, unlock)), options)

export const guardedNavigateTo = guarded<OpenOptions>('navigateTo', navigateTo)
export const guardedRedirectTo = guarded<ReplaceOptions>('redirectTo', redirectTo)
export const guardedReLaunch = guarded<ReplaceOptions>('reLaunch', reLaunch)

/** Goes back, or opens `fallbackUrl` if there is no page below. */
export function navigateBackWithFallback({
  delta = 1,
  fallbackUrl = HOME,
  ...options
}: BackOptions & GuardOptions & { fallbackUrl?: PageUrl } = {}): boolean {
  return runNavigationAction(
    'navigateBack',
    String(delta),
    (unlock) => {
      const callbacks = withUnlock(options, unlock)
      if (pageList().length > delta) navigateBack({ ...callbacks, delta })
      else reLaunch({ ...callbacks, url: fallbackUrl })
    },
    options,
  )
}

/** Opens a page. If it doesn't exist, tries its "/index" form. */
export function navigateToWithFallback({
  showModalOnFail = true,
  ...options
}: OpenOptions & GuardOptions & { showModalOnFail?: boolean }): boolean {
  const [path = '', ...query] = options.url.split('?')
  const open = (url: string, next?: string): boolean => {
    let isRetrying = false
    return guardedNavigateTo({
      ...options,
      url: url as PageUrl,
      dedupeKey: options.dedupeKey || `navigateToWithFallback:${options.url}`,
      fail: ({ errMsg }) => {
        isRetrying = next !== undefined && /page.*not found/.test(errMsg)
        if (isRetrying) {
          resetNavigationLock(options.scope)
          open(next!)
        } else if (showModalOnFail && !errMsg.includes('cancel')) {
          void toastHelper.showModal({
            title: '跳转失败',
            content: `无法打开页面：${errMsg}`,
            showCancel: false,
          })
        }
      },
      complete: () => {
        if (!isRetrying) options.complete?.()
      },
    })
  }
  return open(options.url, path.endsWith('/index') ? undefined : [`${path}/index`, ...query].join('?'))
}

export function resetNavigationLock(scope?: 'app'): void {
  const guard = guardOf(scope)
  unlock(guard)
  guard.lastKey = ''
  guard.lastAt = 0
}
