import type { RequestOf } from '@contract/calls'
import { type LoginResult, SMS_CODE_TYPE } from '@contract/session'
import { type PageUrl } from '@/utils/navigation'
import { call, type RequestOptions } from '@/utils/request'
import { isBackgroundAuthEnabled } from './startup-password'

export { SMS_CODE_TYPE, type LoginResult }

/** Eleven digits, starting with 12 to 19. */
export const isPhoneNumber = (text: string): boolean => /^1[2-9]\d{9}$/.test(text)

/** Returns "138****0001". Text that is no phone number doesn't change. */
export const maskPhone = (phone: string): string => phone.replace(/^(\d{3})\d{4}(\d{4})$/, '$1****$2')

/** `needToken`: true for signed-in users. */
export const sendSmsCode = (body: RequestOf<'sms/code/send'>, needToken = false) =>
  call('sms/code/send', body, { needToken, isShowToast: true })

export const mobileLogin = (
  body: RequestOf<'mobile/login'>,
  options?: Pick<RequestOptions, 'onRequestTask'>,
) => call('mobile/login', body, { ...options, needToken: false, isShowToast: true })

/** The page after a sign-in: the lock, unless it is switched off. */
export const resolveNextUrl = (): PageUrl =>
  isBackgroundAuthEnabled() ? '/pages/auth/index?from=launch' : '/pages/home/index'

/** Throws on failure, unlike other calls. */
export async function fetchProfileAndNextUrl() {
  const [error, answer] = await call('user/profile', {}, { isShowToast: false })
  if (error) throw error
  return { nextUrl: resolveNextUrl(), profile: answer?.profile }
}
