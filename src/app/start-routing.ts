import { closeSplash } from '@/kit/app'
import { pageList, redirectTo } from '@/kit/pages'
import { clearLaunchPageActive, isLogoutRestartGuardActive, readStoredSession } from '@/utils/logout-state'
import { pageUrl } from '@/utils/navigation'
import {
  clearRouting,
  forgetSavedRoute,
  markRouting,
  routingSince,
  savedRoute,
} from '@/utils/navigation/start-route'
import { isBackgroundAuthEnabled } from '@/utils/session/startup-password'
import { happenedWithin } from '@/utils/time-window'

const ROUTING_LIFE = 3000

const isLaunchPageOnTop = () => pageList().at(-1)?.route === 'pages/launch/index'

/** The mark ends when the launch page has gone, or when it has waited long enough. */
export function clearRoutingMark(): void {
  if (!isLaunchPageOnTop() || !happenedWithin(ROUTING_LIFE, routingSince())) clearRouting()
}

function hasStoredToken(): boolean {
  if (isLogoutRestartGuardActive()) return false
  return [readStoredSession('varnel-user'), readStoredSession()].some((session) => session?.token)
}

/**
 * Leads a stored session past the launch page: to the lock, to the home page, or back to the page from which the app
 * had sent the person to the system's settings. The launch page steps aside meanwhile.
 */
export function routeFromLaunch(): void {
  if (!isLaunchPageOnTop() || !hasStoredToken()) return
  const isLocked = isBackgroundAuthEnabled()
  const route = savedRoute()
  markRouting()
  redirectTo({
    url: isLocked
      ? pageUrl('pages/auth/index', { from: 'launch', redirect: route })
      : route || '/pages/home/index',
    success: () => {
      clearLaunchPageActive()
      if (isLocked) return
      forgetSavedRoute()
      // No other page would lift the splash screen.
      closeSplash()
    },
    fail: clearRouting,
  })
}
