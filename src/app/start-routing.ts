import { closeSplash } from '@/kit/app'
import { pageList, preload, redirectTo } from '@/kit/pages'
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

const ROUTING_TIME = 3000

const isLaunchPageOnTop = () => pageList().at(-1)?.route === 'pages/launch/index'

/** Clears the mark if the launch page was closed or has waited long enough. */
export function clearRoutingMark(): void {
  if (!isLaunchPageOnTop() || !happenedWithin(ROUTING_TIME, routingSince())) clearRouting()
}

function hasStoredToken(): boolean {
  if (isLogoutRestartGuardActive()) return false
  return [readStoredSession('varnel-user'), readStoredSession()].some((session) => session?.token)
}

/** The lock, the home page, or the page that the user left for the system's settings. */
const firstPage = (): string =>
  isBackgroundAuthEnabled()
    ? pageUrl('pages/auth/index', { from: 'launch', redirect: savedRoute() })
    : savedRoute() || '/pages/home/index'

/** Its code loads while the App starts. */
export function preloadFirstPage(): void {
  if (hasStoredToken()) preload(firstPage())
}

/** Opens the first page for a stored session. The launch page waits meanwhile. */
export function routeFromLaunch(): void {
  if (!isLaunchPageOnTop() || !hasStoredToken()) return
  const isLocked = isBackgroundAuthEnabled()
  markRouting()
  redirectTo({
    url: firstPage(),
    success: () => {
      clearLaunchPageActive()
      if (isLocked) return
      forgetSavedRoute()
      // No other page closes the splash screen.
      closeSplash()
    },
    fail: clearRouting,
  })
}
