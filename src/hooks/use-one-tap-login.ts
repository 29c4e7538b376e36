import type { Carrier, CarrierAnswer, NativeEvents } from '@contract/shell'
import { onBeforeUnmount, ref } from 'vue'
import { askPlugin, firstAnswer, tellPlugin } from '@/kit/ask-plugin'
import { logger } from '@/kit/log'
import { nativeEvents, plugin } from '@/kit/plugins'
import { setting } from '@/kit/settings'
import { platform } from '@/kit/system'
import { hasPrivacyConsent } from '@/utils/privacy-consent'

/** The answer of the carrier service. Failures are answers without `success`; nothing is thrown. */
export interface OneTapResult extends CarrierAnswer {
  code?: number
}

export const ONE_TAP_UNSUPPORTED = '当前网络不支持一键登录'
const NEEDS_CONSENT = '请先同意隐私政策'
const CHOSE_SMS = '已切换到手机号验证码登录'
const MAX_MESSAGE_LENGTH = 40
/** The user may take any time on the carrier's page, but it must open within this time, in ms. */
const OPEN_TIMEOUT = 10_000
const CODE = { DONE: 1000, CANCELLED: 1011, OTHER_LOGIN: 9001 }
const SERVICE = 'Tencent-Login'
const EVENT = 'onLoginEvent'

const log = logger('[Privacy][OneTapLogin]')
const refused = (message?: string, code?: number): OneTapResult => ({ success: false, message, code })

/** Carriers answer with messages for users, with JSON or with long technical texts. Only the first are shown. */
function readable(text: unknown, fallback = ONE_TAP_UNSUPPORTED): string {
  const message = typeof text === 'string' ? text.trim() : ''
  if (isUnstableNetwork(message)) return ONE_TAP_UNSUPPORTED
  return !message || message.startsWith('{') || message.length > MAX_MESSAGE_LENGTH ? fallback : message
}

function isUnstableNetwork(text: string): boolean {
  try {
    const { innerCode, innerDesc } = (JSON.parse(text) ?? {}) as Record<string, unknown>
    return String(innerCode) === '1008' || String(innerDesc).includes('network instability')
  } catch {
    return false
  }
}

/** Sign-in with the SIM card's number, through the carrier's own page. Does nothing before consent. */
export function useOneTapLogin() {
  let isInitialized = false
  const isPreLogined = ref(false)
  const maskedPhone = ref('')
  const carrier = ref<Carrier>()
  let isDisposed = false

  /** No answer, or one after the page closed, counts as refused. */
  async function answerOrRefusal(result: Promise<OneTapResult | undefined>): Promise<OneTapResult> {
    const answer = await result
    return isDisposed ? refused(ONE_TAP_UNSUPPORTED) : (answer ?? refused())
  }

  async function init(): Promise<boolean> {
    if (isInitialized) return true
    if (!hasPrivacyConsent() || !plugin(SERVICE)) return false
    const appId = setting(platform() === 'ios' ? 'ONE_TAP_IOS_APP_ID' : 'ONE_TAP_ANDROID_APP_ID')
    isInitialized = (await answerOrRefusal(askPlugin(SERVICE, 'init', [{ appId }]))).success
    if (isInitialized) nativeEvents()?.addEventListener?.(EVENT, noteEvent)
    return isInitialized
  }

  async function preLogin(): Promise<OneTapResult> {
    if (!hasPrivacyConsent()) return refused(NEEDS_CONSENT)
    if (!(await init())) return refused('SDK 初始化失败')
    const result = await answerOrRefusal(askPlugin(SERVICE, 'preLogin', []))
    if (isDisposed) return result
    isPreLogined.value = result.success
    if (!result.success) return refused(readable(result.message))
    maskedPhone.value = result.phoneNumber ?? ''
    carrier.value = result.carrier
    return result
  }

  async function oneTapLogin(): Promise<OneTapResult> {
    if (!hasPrivacyConsent()) return refused(NEEDS_CONSENT)
    if (!isInitialized) return refused('SDK 未初始化')
    if (platform() === 'android') return answerOrRefusal(firstAnswer(startOnAndroid, Infinity))
    const result = await answerOrRefusal(askPlugin(SERVICE, 'oneTapLogin', [], Infinity))
    return result.success || result.cancelled ? result : refused(readable(result.message))
  }

  function startOnAndroid(answer: (result?: OneTapResult) => void): void {
    const explain = (message: string, code: number, cancelled = false) =>
      answer({ ...refused(message, code), cancelled })
    const opening = setTimeout(answer, OPEN_TIMEOUT, refused(ONE_TAP_UNSUPPORTED))
    plugin(SERVICE)!.startLogin(
      ({ code, result }) => {
        clearTimeout(opening)
        if (code !== CODE.DONE) explain(readable(result), code)
      },
      ({ code, result }) => {
        if (code !== CODE.DONE) return answer({ success: false, cancelled: code === CODE.CANCELLED })
        const token = typeof result === 'object' ? result?.token : undefined
        const proof = token ? { token, appId: setting('ONE_TAP_ANDROID_APP_ID') } : {}
        answer({ success: true, carrier: carrier.value, ...proof })
      },
      ({ code, result }) =>
        code === CODE.OTHER_LOGIN ? explain(readable(result, CHOSE_SMS), code, true) : answer(refused()),
    )
  }

  const closeAuthPage = () => hasPrivacyConsent() && tellPlugin(SERVICE, 'closeAuthPage')

  onBeforeUnmount(() => {
    isDisposed = true
    if (!isInitialized) return
    nativeEvents()?.removeEventListener?.(EVENT, noteEvent)
    closeAuthPage()
  })

  return { isPreLogined, maskedPhone, carrier, init, preLogin, oneTapLogin, closeAuthPage }
}

/** Log only the name: the event may contain the token. */
function noteEvent(event?: NativeEvents[typeof EVENT]): void {
  log.info(EVENT, event?.typeName)
}
