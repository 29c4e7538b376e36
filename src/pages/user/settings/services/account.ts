import type { RequestOf } from '@contract/calls'
import { useUserStore } from '@/store/modules/user'
import { text } from '@/utils/answers'
import { call } from '@/utils/request'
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
  const [error] = await call('account/phone/update/confirm', change, { isShowToast: false })
  // Only the answer may be lost. The old number would be another account by now.
  const isSaved = !error || (error.code === 0 && (await fetchUser())?.phone === change.phone)
  if (!isSaved) {
    if (!error.isHandled) toastHelper.showToast({ title: error.code === 0 ? '网络开小差了' : error.message })
    return false
  }
  // Before the next call, which may fail: the old number would get the codes.
  user.setUserInfo({ ...user.userInfo, phone: change.phone })
  const known = await fetchUser()
  if (known) user.setUserInfo({ ...user.userInfo, ...known })
  return true
}

/** The phone signs out even if this fails. */
export const endSession = () => call('account/logout', {}, { isShowToast: false, timeout: LOGOUT_TIMEOUT })

/** The account is deleted in 7 days unless the user signs in again. */
export async function closeAccount(): Promise<boolean> {
  const [error] = await call('account/close', {}, { isShowToast: true })
  return !error
}
