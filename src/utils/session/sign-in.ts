import type { RequestOf } from '@contract/calls'
import { type LoginResult, SMS_CODE_TYPE } from '@contract/session'
import { type PageUrl } from '@/utils/navigation'
import { call, type RequestOptions } from '@/utils/request'
import { isBackgroundAuthEnabled } from './startup-password'

export { SMS_CODE_TYPE, type LoginResult }

/** Eleven digits that begin with 12 to 19. */
export const isPhoneNumber = (text: string): boolean => /^1[2-9]\d{9}$/.test(text)

/** 138****0001; what is no phone number stays as it is. */
export const maskPhone = (phone: string): string => phone.replace(/^(\d{3})\d{4}(\d{4})$/, '$1****$2')

/** Codes for somebody who is signed in go out with his token. */
export const sendSmsCode = (body: RequestOf<'sms/code/send'>, needToken = false) =>
  call('sms/code/send', body, { needToken, isShowToast: true })

export const mobileLogin = (
  body: RequestOf<'mobile/login'>,
  options?: Pick<RequestOptions, 'onRequestTask'>,
) => call('mobile/login', body, { ...options, needToken: false, isShowToast: true })

/** Where a sign-in leads: to the lock, unless that is switched off. */
export const resolveNextUrl = (): PageUrl =>
  isBackgroundAuthEnabled() ? '/pages/auth/index?from=launch' : '/pages/home/index'

/** Throws its failure, unlike other calls. */
export async function fetchProfileAndNextUrl() {
  const [error, answer] = await call('user/profile', {}, { isShowToast: false })
  if (error) throw error
  return { nextUrl: resolveNextUrl(), profile: answer?.profile }
}
