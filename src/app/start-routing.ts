import { closeSplash } from '@/kit/app'
import { pageList, redirectTo } from '@/kit/pages'
import { clearLaunchPageActive, isLogoutRestartGuardActive, readStoredSession } from '@/utils/logout-state'
import { guardedRedirectTo, pageUrl } from '@/utils/navigation'
import { insist } from '@/utils/navigation/insist'
import {
  clearRouting,
  forgetSavedRoute,
  markRouting,
  routingSince,
  savedRoute,
} from '@/utils/navigation/start-route'
import { isBackgroundAuthEnabled } from '@/utils/session/startup-password'

/**
 * A stored session is led past the launch page: to the lock, to the home page, or back to the page from which the
 * app had sent the person to the system's settings. The launch page steps aside meanwhile.
 */
const ROUTING_LIFE = 3000
const LAUNCH_PAGE = 'pages/launch/index'

const isLaunchPageOnTop = () => pageList().at(-1)?.route === LAUNCH_PAGE

let isRestored = false

/** The way back has led somewhere without a lock: it is used up, and no other page would lift the splash screen. */
function settleSavedRoute(): void {
  forgetSavedRoute()
  closeSplash()
}

const lockedUrl = (redirect: string) => pageUrl('pages/auth/index', { from: 'launch', redirect })

/** The mark ends when the launch page has gone, or when it has waited long enough. */
export function clearRoutingMark(): void {
  const at = routingSince()
  if (at > 0 && (!isLaunchPageOnTop() || Date.now() - at > ROUTING_LIFE)) clearRouting()
}

function hasStoredToken(): boolean {
  if (isLogoutRestartGuardActive()) return false
  return [readStoredSession('varnel-user'), readStoredSession()].some((session) => session?.token)
}

export function routeFromLaunch(): boolean {
  if (!isLaunchPageOnTop() || !hasStoredToken()) return false
  const isLocked = isBackgroundAuthEnabled()
  const route = savedRoute()
  markRouting()
  redirectTo({
    url: isLocked ? lockedUrl(route) : route || '/pages/home/index',
    success: () => {
      clearLaunchPageActive()
      if (!isLocked) settleSavedRoute()
    },
    fail: clearRouting,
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
      markRouting()
      isRestored = guardedRedirectTo({
        url: isLocked ? lockedUrl(route) : route || '/pages/home/index',
        scope: 'app',
        success: () => {
          if (!isLocked) settleSavedRoute()
        },
        fail: clearRouting,
      })
      if (!isRestored) clearRouting()
      return isRestored
    },
    () => !isRestored && savedRoute() !== '' && (!pageList().length || isLaunchPageOnTop()),
  )
  return isRestored
}
