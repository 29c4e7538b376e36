import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { pageList } from '@/kit/pages'
import { isLogoutRestartPending } from '@/utils/logout'
import { isLaunchPageActive, isLogoutRestartGuardActive, storeLogoutMessage } from '@/utils/logout-state'
import { toastHelper } from '@/utils/toast'

declare module '@/kit/bus' {
  interface BusEvents {
    /** Why the session ended, for the launch page that is already there. */
    'varnel:logout:message': string
  }
}

const MESSAGE = '登录已失效，请重新登录'
const SETTLING = 1000
const log = logger('[Session]')
let isSettling = false

const isRestarting = () => isLogoutRestartPending() || isLogoutRestartGuardActive()

/** While a session ends its calls still fail, one after the other: the person hears of it once. */
export const isSessionEnding = (): boolean => isSettling || isRestarting()

/** The service does not know the token any more. However many calls tell so, the session ends once. */
export function handleTokenInvalid(session: { logout: () => void; forceLogout: () => void }): void {
  if (isRestarting()) return toastHelper.hideToast()
  if (isSettling) return
  isSettling = true
  setTimeout(() => (isSettling = false), SETTLING)
  log.warn('the service refuses the token')
  toastHelper.hideToast()
  toastHelper.hideLoading()
  const top = pageList().at(-1)
  const isAtStart = isLaunchPageActive() && (!top || top.route === 'pages/launch/index')
  if (isAtStart && top) bus.emit('varnel:logout:message', MESSAGE)
  else storeLogoutMessage(MESSAGE)
  if (isAtStart) session.logout()
  else session.forceLogout()
}
