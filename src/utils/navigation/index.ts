import {
  type BackOptions,
  type Callbacks,
  navigateBack,
  navigateTo,
  type Navigation,
  type OpenOptions,
  pageList,
  pageState,
  redirectTo,
  reLaunch,
  type ReplaceOptions,
} from '@/kit/pages'
import { toastHelper } from '@/utils/toast'
import type { PageUrl } from './pages'

export { onPageLoad, pageUrl, type PageQueries, type PageUrl, type Route } from './pages'

/**
 * The way every page moves. Until a navigation has ended no other starts, and the same one is not repeated at once:
 * a double tap opens a page once.
 */
export interface GuardOptions {
  cooldown?: number
  lockTimeout?: number
  /** What counts as "the same"; by default the operation and its target. */
  dedupeKey?: string
  /** Pages are guarded each for itself. The App moves while pages do: it names itself. */
  scope?: 'app'
}

const COOLDOWN = 800
const LOCK_TIMEOUT = 1500
const HOME: PageUrl = '/pages/home/index'

interface Guard {
  release?: ReturnType<typeof setTimeout>
  lastKey: string
  lastAt: number
}

const guardOf = (scope?: 'app') =>
  pageState<Guard>('navigation-guard', () => ({ lastKey: '', lastAt: 0 }), scope)

function unlock(guard: Guard): void {
  clearTimeout(guard.release)
  guard.release = undefined
}

/** False when the action was dropped; nothing of it has happened then, and none of its callbacks will run. */
export function runNavigationAction(
  operation: Navigation,
  target: string,
  action: (unlock: () => void) => void,
  { cooldown, lockTimeout, dedupeKey, scope }: GuardOptions = {},
): boolean {
  const guard = guardOf(scope)
  const key = dedupeKey || `${operation}:${target}`
  const isRepeated = key === guard.lastKey && performance.now() - guard.lastAt < (cooldown || COOLDOWN)
  if (guard.release || isRepeated) return false
  guard.lastKey = key
  guard.lastAt = performance.now()
  const release = setTimeout(() => unlock(guard), lockTimeout || LOCK_TIMEOUT)
  guard.release = release
  // A navigation that ends late must not open the lock of the next one.
  action(() => {
    if (guard.release === release) unlock(guard)
  })
  return true
}

function unlocking<O extends Callbacks<never>>(options: O, unlock: () => void): O {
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
    runNavigationAction(operation, options.url, (unlock) => navigate(unlocking(options, unlock)), options)

export const guardedNavigateTo = guarded<OpenOptions>('navigateTo', navigateTo)
export const guardedRedirectTo = guarded<ReplaceOptions>('redirectTo', redirectTo)
export const guardedReLaunch = guarded<ReplaceOptions>('reLaunch', reLaunch)

/** Goes back, or to `fallbackUrl` where there is nothing to go back to. */
export function navigateBackWithFallback({
  delta = 1,
  fallbackUrl = HOME,
  ...options
}: BackOptions & GuardOptions & { fallbackUrl?: PageUrl } = {}): boolean {
  return runNavigationAction(
    'navigateBack',
    String(delta),
    (unlock) => {
      const told = unlocking(options, unlock)
      if (pageList().length > delta) navigateBack({ ...told, delta })
      else reLaunch({ ...told, url: fallbackUrl })
    },
    options,
  )
}

/** Opens a page, or its "/index" form where there is no page of that name. */
export function navigateToWithFallback({
  showModalOnFail = true,
  ...options
}: OpenOptions & GuardOptions & { showModalOnFail?: boolean }): boolean {
  const [path = '', ...query] = options.url.split('?')
  const attempt = (url: string, next?: string): boolean => {
    let isTriedAgain = false
    return guardedNavigateTo({
      ...options,
      url: url as PageUrl,
      dedupeKey: options.dedupeKey || `navigateToWithFallback:${options.url}`,
      fail: ({ errMsg }) => {
        isTriedAgain = next !== undefined && /page.*not found/.test(errMsg)
        if (isTriedAgain) {
          resetNavigationLock(options.scope)
          attempt(next!)
        } else if (showModalOnFail) {
          void toastHelper.showModal({
            title: '跳转失败',
            content: `无法打开页面：${errMsg}`,
            showCancel: false,
          })
        }
      },
      complete: () => {
        if (!isTriedAgain) options.complete?.()
      },
    })
  }
  return attempt(options.url, path.endsWith('/index') ? undefined : [`${path}/index`, ...query].join('?'))
}

export function resetNavigationLock(scope?: 'app'): void {
  const guard = guardOf(scope)
  unlock(guard)
  guard.lastKey = ''
  guard.lastAt = 0
}
