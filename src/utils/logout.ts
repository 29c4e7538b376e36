import { restart } from '@/kit/app'
import { closeLayers } from '@/kit/layers'
import { logger } from '@/kit/log'
import { platform } from '@/kit/system'
import { isLogoutRestartGuardActive, markLogoutRestartGuard } from './logout-state'
import { guardedReLaunch, resetNavigationLock } from './navigation'
import { toastHelper } from './toast'

const DELAY = 120
const log = logger('[Logout]')
let isPending = false

/** True until the launch page is open again. */
export const isLogoutRestartPending = (): boolean => isPending

/** Starts the app again: Android restarts the program, others open the launch page. */
export function logoutAndRestart(): void {
  if (isPending) return
  isPending = true
  setTimeout(() => restartProgram() || openLaunchPage(), DELAY)
}

function openLaunchPage(): void {
  // A photo or a question of the ended session would stay above the page.
  closeLayers()
  resetNavigationLock('app')
  guardedReLaunch({
    url: '/pages/launch/index',
    scope: 'app',
    success: () => (isPending = false),
    // Refused because another page was opening: try again.
    fail: () => setTimeout(openLaunchPage, DELAY),
  })
}

/** Not twice within a short time: if the service keeps refusing a session, the app would restart for ever. */
function restartProgram(): boolean {
  if (platform() !== 'android' || isLogoutRestartGuardActive()) return false
  try {
    toastHelper.hideToast()
    markLogoutRestartGuard()
    restart()
    return true
  } catch (error) {
    log.error('no restart, the launch page opens instead:', error)
    return false
  }
}
