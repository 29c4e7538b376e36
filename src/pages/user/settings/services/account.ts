import type { RequestOf } from '@contract/calls'
import { ref } from 'vue'
import { refreshUser } from '@/hooks/refreshUser'
import { withTimeout } from '@/kit/with-timeout'
import { useUserStore } from '@/store/modules/user'
import { text } from '@/utils/answers'
import { call, NO_ANSWER, showError } from '@/utils/request'
import { closingUser } from '@/utils/session/closing-mark'
import { forgetLogout, isLogoutDone, keepLogout } from '@/utils/session/late-logout'

/** For the call and a new token, if it needs one. */
const LOGOUT_TIMEOUT = 10_000
const LOST = { code: NO_ANSWER, message: '' }

/** Proves by a code that the user has the account's phone. Returns undefined after a failure. */
export async function provePhone(code: string): Promise<string | undefined> {
  const request = { current_code: code }
  const [error, answer] = await call('account/phone/update/verify_current', request, { isShowToast: true })
  return error ? undefined : text(answer?.verify_token)
}

/** The session whose number may have been changed: the answer was lost. */
const uncertainSession = ref<number>()
export const isPhoneUncertain = (): boolean => uncertainSession.value === useUserStore().getSession()

/** Asks for the number that counts. */
export async function refreshPhone(): Promise<void> {
  if (await refreshUser()) uncertainSession.value = undefined
}

/** Changes the number that the user signs in with. Returns true if the service has agreed. */
export async function changePhone(change: RequestOf<'account/phone/update/confirm'>): Promise<boolean> {
  const user = useUserStore()
  const session = user.getSession()
  const [error] = await call('account/phone/update/confirm', change, { isShowToast: false })
  // Before the next call, which may fail: the old number would get the codes.
  if (!error) user.setUserInfo({ ...user.userInfo, phone: change.phone })
  if (error?.code === NO_ANSWER) uncertainSession.value = session
  await refreshPhone()
  // An earlier answer may have been lost: then the service refuses the same change now.
  if (!error || user.userInfo?.phone === change.phone) return true
  if (session === user.getSession()) showError(error)
  return false
}

/** The phone signs out even if this fails; then the service is told later. */
export async function endSession(): Promise<void> {
  const user = useUserStore()
  const { token, refreshToken } = user
  keepLogout({ token, refreshToken })
  // The late sign-out asks first what has become of the closing.
  if (closingUser()) return
  const sent = call('account/logout', {}, { isShowToast: false })
  const [error] = await withTimeout(sent, LOGOUT_TIMEOUT, [LOST, undefined])
  // The call may have renewed them.
  if (user.token !== token && user.token) {
    forgetLogout(token)
    keepLogout({ token: user.token, refreshToken: user.refreshToken })
  }
  if (isLogoutDone(error && (error.code ?? 0))) forgetLogout(user.token || token)
}
