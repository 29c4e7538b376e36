import { restart } from '@/kit/app'
import { logger } from '@/kit/log'
import { osName } from '@/kit/system'
import { isLogoutRestartGuardActive, markLogoutRestartGuard } from './logout-state'
import { guardedReLaunch, resetNavigationLock } from './navigation'
import { toastHelper } from './toast'

const DELAY = 120
const log = logger('[Logout]')
let isPending = false

/** True until the launch page stands again. */
export const isLogoutRestartPending = (): boolean => isPending

/** Takes the app back to a clean start: Android restarts the program, others relaunch the launch page. */
export function logoutAndRestart({ restartRuntime = true } = {}): boolean {
  if (isPending) return false
  isPending = true
  setTimeout(() => {
    if (!restartRuntime || !restartProgram()) openLaunchPage()
  }, DELAY)
  return true
}

function openLaunchPage(): void {
  resetNavigationLock('app')
  guardedReLaunch({
    url: '/pages/launch/index',
    scope: 'app',
    success: () => (isPending = false),
    // Another page was just opening: it goes as well.
    fail: () => setTimeout(openLaunchPage, DELAY),
  })
}

/** Not twice within a short time, or a session that the service keeps refusing would restart the app for ever. */
function restartProgram(): boolean {
  if (osName() !== 'Android' || isLogoutRestartGuardActive()) return false
  try {
    toastHelper.hideToast()
    toastHelper.hideLoading()
    markLogoutRestartGuard()
    restart()
    return true
  } catch (error) {
    log.error('no restart, the launch page opens instead:', error)
    return false
  }
}
