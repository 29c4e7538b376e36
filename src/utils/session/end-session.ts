import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { pageList } from '@/kit/pages'
import { isLogoutRestartPending } from '@/utils/logout'
import { isLaunchPageActive, isLogoutRestartGuardActive, storeLogoutMessage } from '@/utils/logout-state'
import { toastHelper } from '@/utils/toast'

declare module '@/kit/bus' {
  interface BusEvents {
    /** Why the session ended, for a launch page that is already open. */
    'varnel:logout:message': string
  }
}

const MESSAGE = '登录已失效，请重新登录'
const ERROR_SILENCE_TIME = 1000
const log = logger('[Session]')
let isEnding = false

const isRestarting = () => isLogoutRestartPending() || isLogoutRestartGuardActive()

/** True while a session ends: errors of its other calls aren't shown. */
export const isSessionEnding = (): boolean => isEnding || isRestarting()

/** Called for every answer that calls the token invalid. Ends the session once. */
export function handleTokenInvalid(session: { logout: () => void; forceLogout: () => void }): void {
  if (isRestarting()) return toastHelper.hideToast()
  if (isEnding) return
  isEnding = true
  setTimeout(() => (isEnding = false), ERROR_SILENCE_TIME)
  log.warn('the service refuses the token')
  toastHelper.hideToast()
  const top = pageList().at(-1)
  const isAtStart = isLaunchPageActive() && (!top || top.route === 'pages/launch/index')
  if (isAtStart && top) bus.emit('varnel:logout:message', MESSAGE)
  else storeLogoutMessage(MESSAGE)
  if (isAtStart) session.logout()
  else session.forceLogout()
}
