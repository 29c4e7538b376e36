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
interface GuardOptions {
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
  { scope }: GuardOptions = {},
): boolean {
  const guard = guardOf(scope)
  const showCount = scope ? 0 : pageShowCount()
  if (guard.showCount !== showCount) resetNavigationLock(scope)
  guard.showCount = showCount
  const key = `${operation}:${target}`
  const isRepeated = key === guard.lastKey && performance.now() - guard.lastAt < COOLDOWN
  if (guard.release || isRepeated) return false
  guard.lastKey = key
  guard.lastAt = performance.now()
  const release = setTimeout(() => unlock(guard), LOCK_TIMEOUT)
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

function tellFailure({ errMsg }: { errMsg: string }): void {
  // The user has gone elsewhere meanwhile.
  if (errMsg.includes('cancel')) return
  void toastHelper.showModal({ title: '跳转失败', content: '无法打开页面，请稍后重试', showCancel: false })
}

export const guardedNavigateTo = guarded<OpenOptions>('navigateTo', (options) =>
  navigateTo({ fail: tellFailure, ...options }),
)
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

export function resetNavigationLock(scope?: 'app'): void {
  const guard = guardOf(scope)
  unlock(guard)
  guard.lastKey = ''
  guard.lastAt = 0
}
