import type { RequestOf } from '@contract/calls'
import { SMS_CODE_TYPE } from '@contract/session'
import { optional, record, text } from '@/utils/answers'
import { type PageUrl } from '@/utils/navigation'
import { call, type RequestResult } from '@/utils/request'
import { isBackgroundAuthEnabled } from './startup-password'

export { SMS_CODE_TYPE }

const readUser = record({ id: text, username: text, avatar: text, phone: text })
const readLogin = record({ access_token: text, refresh_token: text, user: optional(readUser) })
export type LoginResult = ReturnType<typeof readLogin>

const readWith = <T>([error, data]: RequestResult, read: (data: unknown) => T): RequestResult<T> =>
  error ? [error, undefined] : [undefined, read(data)]

/** Eleven digits, starting with 12 to 19. */
export const isPhoneNumber = (text: string): boolean => /^1[2-9]\d{9}$/.test(text)

/** For pasted numbers: "8613800138000" becomes "13800138000". */
export const withoutCountryCode = (digits: string): string => digits.replace(/^(?:00)?86(?=1\d{10}$)/, '')

/** Returns "138****0001". Text that is no phone number doesn't change. */
export const maskPhone = (phone: string): string => phone.replace(/^(\d{3})\d{4}(\d{4})$/, '$1****$2')

/** `needToken`: true for signed-in users. */
export const sendSmsCode = (body: RequestOf<'sms/code/send'>, needToken = false) =>
  call('sms/code/send', body, { needToken, isShowToast: true })

/** Without `access_token` the sign-in failed. */
export const mobileLogin = async (body: RequestOf<'mobile/login'>, signal: AbortSignal) =>
  readWith(await call('mobile/login', body, { signal, needToken: false, isShowToast: true }), readLogin)

/** Signs in with the carrier's proof. Without `access_token` the sign-in failed. */
export const quickLogin = async (body: RequestOf<'mobile/quick_login'>) =>
  readWith(await call('mobile/quick_login', body, { needToken: false, isShowToast: true }), readLogin)

/** The signed-in user; undefined if the service doesn't tell. */
export async function fetchUser() {
  const [, answer] = await call('user/info', {}, { isShowToast: false })
  return answer?.user && readUser(answer.user)
}

/** The page after a sign-in: the lock, unless it is switched off. */
export const resolveNextUrl = (): PageUrl =>
  isBackgroundAuthEnabled() ? '/pages/auth/index?from=launch' : '/pages/home/index'

/** Throws on failure, unlike other calls. */
export async function fetchProfileAndNextUrl() {
  // The start doesn't need it.
  const { fetchUserProfile } = await import('@/utils/profile')
  const [error, answer] = await fetchUserProfile({}, { isShowToast: false })
  if (error) throw error
  return { nextUrl: resolveNextUrl(), profile: answer?.profile }
}
