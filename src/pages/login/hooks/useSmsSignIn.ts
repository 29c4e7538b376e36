import { onScopeDispose, type Ref } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { logger } from '@/kit/log'
import { useUserStore } from '@/store/modules/user'
import { guardedReLaunch } from '@/utils/navigation'
import { NO_ANSWER, type RequestError } from '@/utils/request'
import {
  fetchProfileAndNextUrl,
  type LoginResult,
  mobileLogin,
  resolveNextUrl,
  sendSmsCode,
  SMS_CODE_TYPE,
} from '@/utils/session/sign-in'
import { toastHelper } from '@/utils/toast'

const log = logger('[Login]')
const toast = (title: string) => toastHelper.showToast({ title })

/** The service asks for a new code, or its answer was lost after it may have accepted this one. */
const isCodeUsedUp = ({ code, message }: RequestError) => code === NO_ANSWER || message.includes('重新获取')

/** Signs in with an SMS code, and can send a new code. */
export function useSmsSignIn(phone: Ref<string>, { onCodeUsedUp = () => {} } = {}) {
  const user = useUserStore()
  const page = useThisPage()
  let running: AbortController | undefined
  onScopeDispose(() => running?.abort())

  async function signIn(code: string): Promise<void> {
    const number = phone.value
    if (!number) return toast('手机号缺失')
    // A corrected code replaces the running call, whose error doesn't matter any more.
    running?.abort()
    running = new AbortController()
    try {
      const answer = await page.waitFor('登录中...', mobileLogin({ phone: number, code }, running.signal))
      if (!answer) return
      const [error, result] = answer
      if (error && isCodeUsedUp(error)) onCodeUsedUp()
      if (error) return
      if (result?.access_token) complete(result, number)
      else toast('登录失败，未返回凭证')
    } catch (failure) {
      log.error('no sign-in:', failure)
      toast('登录异常')
    }
  }

  function complete({ access_token, refresh_token, user: record }: LoginResult, number: string): void {
    user.setTokens(access_token, refresh_token, { clearLogoutGuard: true })
    if (record) user.setUserInfo({ ...record, phone: record.phone || number })
    const url = resolveNextUrl()
    fetchProfileAndNextUrl().catch((error) => log.warn('post-login profile fetch failed:', error))
    page.leave(guardedReLaunch, { url })
  }

  async function sendAgain(): Promise<void> {
    const number = phone.value
    if (!number) return
    const answer = await page.waitFor('发送中...', sendSmsCode({ phone: number, type: SMS_CODE_TYPE.LOGIN }))
    if (answer && !answer[0]) toast('验证码已发送')
  }

  return { signIn, sendAgain }
}
