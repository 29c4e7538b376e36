import { watch } from 'vue'
import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { isOffline, retries } from '@/kit/views/retry'
import { useUserStore } from '@/store/modules/user'
import { storeLogoutMessage } from '@/utils/logout-state'
import { call, NO_ANSWER } from '@/utils/request'
import { closingUser, forgetClosing, markClosing } from '@/utils/session/closing-mark'
import { hasLateLogout, sendLateLogout } from '@/utils/session/late-logout'
import { refreshUser } from './refreshUser'

const log = logger('[CloseAccount]')

/** Shown by the launch page, if it is open now, or when it opens. */
function tell(message: string): void {
  storeLogoutMessage(message)
  bus.emit('varnel:logout:message', message)
}

async function finish(userId: string): Promise<void> {
  tell('注销申请已提交，7天内重新登录将自动取消')
  try {
    // The start doesn't need it.
    const { forgetUser } = await import('./forget-user')
    await forgetUser(userId)
    forgetClosing()
  } catch (error) {
    log.error('the next start removes what is left of the account:', error)
  }
}

/** Until the call has ended, nobody else decides what has become of the closing. */
let isSending = false

/** The account is deleted in 7 days unless the user signs in again. */
export async function closeAccount(): Promise<boolean> {
  const user = useUserStore()
  const userId = user.userInfo?.id ?? ''
  const wasSentBefore = userId !== '' && closingUser() === userId
  if (!isOffline()) markClosing(userId)
  isSending = true
  const [error] = await call('account/close', {}, { isShowToast: true })
  isSending = false
  // The session may have ended for another reason, unless an earlier closing was sent whose answer was lost.
  const hadArrived = error?.code === 401 && wasSentBefore
  // Only the answer may be lost: then the service knows this session no more, and the next call ends it.
  const isOpen = error && !hadArrived && (error.code !== NO_ANSWER || (await refreshUser()))
  if (isOpen) forgetClosing()
  if (isOpen || (error && user.token)) return false
  await finish(userId)
  return true
}

/** Finds out what has become of a closing without an answer. */
export function watchClosing(): void {
  const user = useUserStore()
  async function check(): Promise<void> {
    const userId = closingUser()
    if (!userId || isSending) return
    if (user.token) {
      if (await refreshUser()) forgetClosing()
      return
    }
    // If the user has signed out by himself, this asks the service whether it still knows the session.
    await sendLateLogout()
    if (user.token || !closingUser()) return
    if (hasLateLogout()) tell('注销申请可能已提交，重新登录将自动取消')
    // The service has ended the session, so the closing had arrived.
    else await finish(userId)
  }
  void check()
  // Only a living session gets a new token.
  bus.on('user:login-success', () => isSending || forgetClosing())
  // Asked soon, because a session that ends much later says nothing about the closing. The answer that brings new user
  // info may itself be older than the closing.
  watch([retries, () => user.userInfo], check)
  bus.on('user:session-ended', check)
}
