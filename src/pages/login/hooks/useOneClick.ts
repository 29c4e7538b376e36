import { computed, ref } from 'vue'
import { ONE_TAP_UNSUPPORTED, type OneTapResult, useOneTapLogin } from '@/hooks/use-one-tap-login'
import { useThisPage } from '@/hooks/useThisPage'
import { logger } from '@/kit/log'
import { pause } from '@/kit/pause'
import { withTimeout } from '@/kit/with-timeout'
import { useUserStore } from '@/store/modules/user'
import { guardedNavigateTo, guardedRedirectTo, guardedReLaunch } from '@/utils/navigation'
import { fetchProfileAndNextUrl, type LoginResult, quickLogin } from '@/utils/session/sign-in'
import { toastHelper } from '@/utils/toast'
import { openProtocol, protocolLinks } from '../agreement'

const PHONE_PAGE = '/pages/login/phone'
const SUCCESS_TIME = 500
const carrierNames = { CM: '中国移动', CU: '中国联通', CT: '中国电信' }

const log = logger('[OneClickLogin]')
const toast = (title: string) => toastHelper.showToast({ title })

/** The complete one-tap sign-in, for all pages that offer it. */
export function useOneClick() {
  const user = useUserStore()
  const page = useThisPage()
  const oneTap = useOneTapLogin()
  const { maskedPhone, carrier, closeAuthPage } = oneTap

  const showAgreementPopup = ref(false)
  let hasAgreed = false
  let isRunning = false

  async function prepare(): Promise<boolean> {
    if (!(await oneTap.init())) return false
    const { success, message } = await oneTap.preLogin()
    if (!success) log.warn('no pre-login:', message)
    return success
  }

  /** If this takes longer than `timeout` ms, its result counts only for a later try. */
  const initAndPreLogin = (timeout = Infinity) => withTimeout(prepare(), timeout, false)

  /** With `force` it doesn't ask for the agreement and shows no messages while it prepares. */
  async function onOneClickLogin(force = false): Promise<void> {
    if (!force && !hasAgreed) return void (showAgreementPopup.value = true)
    if (isRunning) return
    isRunning = true
    // Don't open the carrier's page if the user has left this page meanwhile.
    const canContinue = (await isReady(force)) && page.isInFront()
    isRunning = canContinue && (await signIn(await oneTap.oneTapLogin()))
  }

  async function isReady(isSilent: boolean): Promise<boolean> {
    if (oneTap.isPreLogined.value) return true
    if (!isSilent) toast('正在准备登录...')
    const { success, message } = await oneTap.preLogin()
    if (!success && !isSilent && page.isOpen()) toast(message || ONE_TAP_UNSUPPORTED)
    return success
  }

  /** Returns true if another page is being opened. */
  async function signIn({ success, cancelled, message, ...proof }: OneTapResult): Promise<boolean> {
    if (!page.isOpen()) return true
    if (!success) {
      if (!cancelled) toast(message || ONE_TAP_UNSUPPORTED)
      page.leave(guardedRedirectTo, { url: PHONE_PAGE })
      return true
    }
    try {
      const { token, carrier, appId: app_id } = proof
      const answer = await page.waitFor('正在登录...', quickLogin({ token, carrier, app_id }))
      const [error, result] = answer ?? []
      if (error || !answer) return false
      if (result?.access_token) return await complete(result)
      toast('登录失败，请重试')
    } catch (failure) {
      log.error('sign-in failed:', failure)
      if (page.isOpen()) toast('登录异常，请重试')
      closeAuthPage()
    }
    return false
  }

  async function complete({ access_token, refresh_token, user: userRecord }: LoginResult): Promise<boolean> {
    user.setTokens(access_token, refresh_token, { clearLogoutGuard: true })
    if (userRecord) {
      const { id, username, avatar, phone } = userRecord
      user.setUserInfo({ id, username, avatar, phone })
    }
    toastHelper.showToast({ title: '登录成功', icon: 'success' })
    const { nextUrl } = await fetchProfileAndNextUrl()
    await pause(SUCCESS_TIME)
    if (!page.isOpen()) return true
    toastHelper.hideToast()
    // The carrier's page closes with this one.
    page.leave(guardedReLaunch, { url: nextUrl })
    return true
  }

  return {
    initAndPreLogin,
    onOneClickLogin,
    showAgreementPopup,
    protocolLinks,
    phoneNumber: computed(() => maskedPhone.value || '正在获取...'),
    providerText: computed(() =>
      carrier.value ? `认证服务由${carrierNames[carrier.value]}提供` : '正在检测运营商...',
    ),
    goOtherPhoneLogin(): void {
      closeAuthPage()
      guardedNavigateTo({ url: PHONE_PAGE })
    },
    onPopupClose: () => void (showAgreementPopup.value = false),
    onPopupAgree(): void {
      hasAgreed = true
      showAgreementPopup.value = false
      void onOneClickLogin()
    },
    onProtocolClick(index: number): void {
      showAgreementPopup.value = false
      openProtocol(index)
    },
  }
}
