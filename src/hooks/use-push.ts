import type { PushMessage } from '@contract/shell'
import { onScopeDispose } from 'vue'
import { askPlugin, tellPlugin } from '@/kit/ask-plugin'
import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { setting } from '@/kit/settings'
import { info, platform } from '@/kit/system'
import { useUserStore } from '@/store/modules/user'
import { hasPrivacyConsent } from '@/utils/privacy-consent'
import { call } from '@/utils/request'

const log = logger('[Push]')
const maskToken = (token: string) =>
  token.length > 12 ? `${token.slice(0, 6)}...${token.slice(-6)}` : token || 'empty'

let isSdkReady = false

/** Registers this device for the signed-in user once token, session and plugin are ready, in any order. */
export function usePush() {
  const user = useUserStore()
  let deviceToken = ''
  let isRegistered = false
  let isRegistering = false
  let isListening = false
  let onMessage: ((message: PushMessage) => void) | undefined
  let onToken: (() => void) | undefined

  async function init(): Promise<boolean> {
    listen()
    if (!(await startSdk())) return false
    // Again, if the plugin refused a listener before.
    listen()
    tellPlugin('Umeng-Push', 'onAppStart')
    const answer = await askPlugin('Umeng-Push', 'getDeviceToken', [])
    if (!answer?.success || !answer.deviceToken) {
      log.info('no device token yet')
      return platform() === 'ios'
    }
    deviceToken = answer.deviceToken
    await registerForUser()
    return true
  }

  async function startSdk(): Promise<boolean> {
    if (!hasPrivacyConsent()) return false
    isSdkReady ||= (await askPlugin('Umeng-Push', 'initSdk', []))?.success === true
    return isSdkReady
  }

  /** Once per session: the next user must not get messages of the last one. */
  async function registerForUser(): Promise<void> {
    if (!hasPrivacyConsent() || !user.token || !deviceToken || isRegistered || isRegistering) return
    const session = user.getSession()
    isRegistering = true
    isRegistered = await register()
    isRegistering = false
    if (session === user.getSession()) return
    isRegistered = false
    await registerForUser()
  }
  bus.on('user:session-ended', () => (isRegistered = false))
  bus.on('user:login-success', () => void registerForUser())
  // A failed registration is repeated when the user returns to the app.
  bus.on('app:enter-foreground', () => void registerForUser())

  async function register(): Promise<boolean> {
    log.info('registering', maskToken(deviceToken))
    const { deviceBrand, deviceModel, system: osVersion, language } = info()
    const [error] = await call(
      'device/register',
      {
        deviceToken,
        deviceBrand,
        deviceModel,
        osVersion,
        language,
        pushPlatform: 'umeng',
        timezone: String(new Date().getTimezoneOffset()),
        appKey: setting(platform() === 'ios' ? 'PUSH_APP_KEY_IOS' : 'PUSH_APP_KEY_ANDROID'),
      },
      { isShowToast: false },
    )
    return !error
  }

  function listen(): void {
    if (isListening || !hasPrivacyConsent()) return
    isListening = tellPlugin('Umeng-Push', 'addListener', ({ type, data }) => {
      if (type !== 'token') return onMessage?.(data)
      if (!data?.deviceToken) return log.warn('a token event without a token')
      deviceToken = data.deviceToken
      void registerForUser()
      onToken?.()
    })
  }
  onScopeDispose(() => (onMessage = onToken = undefined))

  return {
    init,
    clearBadge: () => void askPlugin('Umeng-Push', 'setBadge', [0]),
    /** Set it before `init`: phones hand over the message that has opened the app as soon as somebody listens. */
    onMessage: (listener: (message: PushMessage) => void) => void (onMessage = listener),
    /** Called when the token arrives after `init`. */
    onDeviceToken: (listener: () => void) => void (onToken = listener),
  }
}
