import { closeSplash } from '@/kit/app'
import { logger } from '@/kit/log'
import { pageList, redirectTo } from '@/kit/pages'
import { storage } from '@/kit/storage'
import { insist } from '@/utils/insist'
import { clearLaunchPageActive, isLogoutRestartGuardActive } from '@/utils/logout-state'
import { guardedRedirectTo } from '@/utils/navigation'
import { isBackgroundAuthEnabled } from '@/utils/startup-password'

/**
 * A stored session is led past the launch page: to the lock, to the home page, or back to the page from which the
 * app had sent the person to the system's settings. The launch page steps aside while `ROUTING_AT` is fresh.
 */
const ROUTING_AT = 'varnel:startup:routing_at'
const RESTORE_URL = 'varnel:startup:restore_url'
const RESTORE_AT = 'varnel:startup:restore_at'
const RESTORE_LIFE = 180_000
const ROUTING_LIFE = 3000
const LAUNCH_PAGE = 'pages/launch/index'
const AUTH_URL = '/pages/auth/index?from=launch'
const HOME_URL = '/pages/home/index'

const log = logger('[App]')
const isLaunchPageOnTop = () => pageList().at(-1)?.route === LAUNCH_PAGE

let isRestored = false

function savedRoute(): string {
  const [url, at] = [storage.get(RESTORE_URL), Number(storage.get(RESTORE_AT))]
  return typeof url === 'string' && at > 0 && Date.now() - at < RESTORE_LIFE ? url : ''
}

/** The way back has led somewhere without a lock: it is used up, and no other page would lift the splash screen. */
function settleSavedRoute(): void {
  storage.remove(RESTORE_URL)
  storage.remove(RESTORE_AT)
  closeSplash()
}

const lockedUrl = (route: string) => (route ? `${AUTH_URL}&redirect=${encodeURIComponent(route)}` : AUTH_URL)

/** The mark ends when the launch page has gone, or when it has waited long enough. */
export function clearRoutingMark(): void {
  const at = Number(storage.get(ROUTING_AT))
  if (at > 0 && (!isLaunchPageOnTop() || Date.now() - at > ROUTING_LIFE)) storage.remove(ROUTING_AT)
}

function hasStoredToken(): boolean {
  if (isLogoutRestartGuardActive()) return false
  return ['varnel-user', 'user'].some((key) => {
    const stored = storage.get(key)
    try {
      const session = (typeof stored === 'string' ? JSON.parse(stored || 'null') : stored) as {
        token?: string
      } | null
      return Boolean(session?.token)
    } catch (error) {
      // The parser's own words would quote the session.
      log.warn('a stored session cannot be read:', key, (error as Error).name)
      return false
    }
  })
}

export function routeFromLaunch(): boolean {
  if (!isLaunchPageOnTop() || !hasStoredToken()) return false
  const isLocked = isBackgroundAuthEnabled()
  const route = savedRoute()
  storage.set(ROUTING_AT, String(Date.now()))
  redirectTo({
    url: isLocked ? lockedUrl(route) : route || HOME_URL,
    success: () => {
      clearLaunchPageActive()
      if (!isLocked) settleSavedRoute()
    },
    fail: () => storage.remove(ROUTING_AT),
  })
  return true
}

/** Once a run, when a session begins while the launch page shows. True when there is a route to go back to. */
export function restoreSavedRoute(): boolean {
  if (isRestored || !savedRoute()) return false
  insist(
    () => {
      if (!pageList().length) return false
      const route = savedRoute()
      const isLocked = isBackgroundAuthEnabled()
      storage.set(ROUTING_AT, String(Date.now()))
      isRestored = guardedRedirectTo({
        url: isLocked ? lockedUrl(route) : route,
        scope: 'app',
        success: () => {
          if (!isLocked) settleSavedRoute()
        },
        fail: () => storage.remove(ROUTING_AT),
      })
      if (!isRestored) storage.remove(ROUTING_AT)
      return isRestored
    },
    () => !isRestored && savedRoute() !== '' && (!pageList().length || isLaunchPageOnTop()),
  )
  return isRestored
}
