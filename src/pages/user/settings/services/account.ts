import type { RequestOf } from '@contract/calls'
import { useUserStore } from '@/store/modules/user'
import { text } from '@/utils/answers'
import { clearUserCaches } from '@/utils/cache-scope'
import { storeLogoutMessage } from '@/utils/logout-state'
import { call } from '@/utils/request'
import { keepLogout } from '@/utils/session/late-logout'
import { fetchUser } from '@/utils/session/sign-in'
import { toastHelper } from '@/utils/toast'

const LOGOUT_TIMEOUT = 10_000

/** Proves by a code that the user has the account's phone. Returns undefined after a failure. */
export async function provePhone(code: string): Promise<string | undefined> {
  const request = { current_code: code }
  const [error, answer] = await call('account/phone/update/verify_current', request, { isShowToast: true })
  return error ? undefined : text(answer?.verify_token)
}

/** Changes the number that the user signs in with. Returns true if the service has agreed. */
export async function changePhone(change: RequestOf<'account/phone/update/confirm'>): Promise<boolean> {
  const user = useUserStore()
  const session = user.getSession()
  const [error] = await call('account/phone/update/confirm', change, { isShowToast: false })
  // Before the next call, which may fail: the old number would get the codes.
  if (!error) user.setUserInfo({ ...user.userInfo, phone: change.phone })
  await refreshUser()
  // An earlier answer may have been lost: then the service refuses the same change now.
  if (!error || user.userInfo?.phone === change.phone) return true
  if (!error.isHandled && session === user.getSession())
    toastHelper.showToast({ title: error.code === 0 ? '网络开小差了' : error.message })
  return false
}

/** The number may have been changed on another phone. */
export async function refreshUser(): Promise<void> {
  const user = useUserStore()
  const session = user.getSession()
  const known = await fetchUser()
  if (known && session === user.getSession()) user.setUserInfo({ ...user.userInfo, ...known })
}
/** The phone signs out even if this fails; then the service is told later. */
export async function endSession(): Promise<void> {
  const { token } = useUserStore()
  const [error] = await call('account/logout', {}, { isShowToast: false, timeout: LOGOUT_TIMEOUT })
  if (error?.code === 0) keepLogout(token)
}
/** The account is deleted in 7 days unless the user signs in again. */
export async function closeAccount(): Promise<boolean> {
  const user = useUserStore()
  const userId = user.userInfo?.id ?? ''
  const [error] = await call('account/close', {}, { isShowToast: true })
  // Only the answer may be lost: then the service knows this session no more, and the next call ends it.
  if (error?.code === 0) await fetchUser()
  if (error && user.token) return false
  clearUserCaches(userId)
  storeLogoutMessage('注销申请已提交，7天内重新登录将自动取消')
  return true
}
