import type { RequestOf } from '@contract/calls'
import { onScopeDispose, ref } from 'vue'
import { askPlugin, tellPlugin } from '@/kit/ask-plugin'
import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { setting } from '@/kit/settings'
import { info, platform } from '@/kit/system'
import { useUserStore } from '@/store/modules/user'
import { hasPrivacyConsent } from '@/utils/privacy-consent'
import { call } from '@/utils/request'

export interface PushMessage {
  custom?: { action?: string; params?: { page?: string; tab?: string } }
}

const log = logger('[Push]')
const maskToken = (token: string) =>
  token.length > 12 ? `${token.slice(0, 6)}...${token.slice(-6)}` : token || 'empty'

let isSdkReady = false

/** Registers this device for the signed-in user once token, session and plugin are ready, in any order. */
export function usePush() {
  const user = useUserStore()
  const status = ref<'idle' | 'initializing' | 'ready' | 'error'>('idle')
  const deviceToken = ref('')
  const isRegistered = ref(false)
  const error = ref('')
  let isListening = false
  let onMessage: ((message: PushMessage) => void) | undefined
  let onToken: (() => void) | undefined
  let isRegistering = false

  async function init(): Promise<boolean> {
    status.value = 'initializing'
    listen()
    if (!(await startSdk())) {
      status.value = 'error'
      error.value = 'Native push sdk init failed'
      return false
    }
    tellPlugin('Umeng-Push', 'onAppStart')
    const token = await getDeviceToken()
    if (!token && platform() !== 'ios') {
      status.value = 'idle'
      return false
    }
    status.value = 'ready'
    if (token) await registerForUser()
    return true
  }

  async function startSdk(): Promise<boolean> {
    if (!hasPrivacyConsent()) return false
    isSdkReady ||= (await askPlugin('Umeng-Push', 'initSdk', []))?.success === true
    return isSdkReady
  }

  async function getDeviceToken(): Promise<string> {
    const answer = await askPlugin('Umeng-Push', 'getDeviceToken', [])
    if (!answer?.success || !answer.deviceToken) {
      log.info('no device token yet')
      return ''
    }
    deviceToken.value = answer.deviceToken
    status.value = 'ready'
    return answer.deviceToken
  }

  /** Once per session: the next user must not get messages of the last one. */
  async function registerForUser(): Promise<void> {
    if (!hasPrivacyConsent() || !user.token || !deviceToken.value || isRegistered.value || isRegistering)
      return
    const session = user.getSession()
    isRegistering = true
    await registerDevice()
    isRegistering = false
    if (session === user.getSession()) return
    isRegistered.value = false
    await registerForUser()
  }
  bus.on('user:session-ended', () => (isRegistered.value = false))

  async function registerDevice(token = deviceToken.value): Promise<boolean> {
    const known = token || (await getDeviceToken())
    if (!known) {
      error.value = 'No DeviceToken available'
      return false
    }
    log.info('registering', maskToken(known))
    const system = info()
    const device: RequestOf<'device/register'> = {
      deviceToken: known,
      pushPlatform: 'umeng',
      deviceBrand: system.deviceBrand,
      deviceModel: system.deviceModel,
      osVersion: system.system,
      language: system.language,
      timezone: String(new Date().getTimezoneOffset()),
      appKey: setting(platform() === 'ios' ? 'PUSH_APP_KEY_IOS' : 'PUSH_APP_KEY_ANDROID'),
    }
    const [failure] = await call('device/register', device, { isShowToast: false })
    error.value = failure ? failure.message || `Device register failed: ${failure.code}` : ''
    isRegistered.value = !failure
    return !failure
  }

  function listen(): void {
    if (isListening || !hasPrivacyConsent()) return
    isListening = tellPlugin('Umeng-Push', 'addListener', ({ type, data }) => {
      if (type !== 'token') return onMessage?.(data as PushMessage)
      const token = (data as { deviceToken?: string } | undefined)?.deviceToken
      if (!token) return log.warn('a token event without a token')
      deviceToken.value = token
      status.value = 'ready'
      void registerForUser()
      onToken?.()
    })
  }

  const setBadge = async (count: number): Promise<boolean> =>
    (await askPlugin('Umeng-Push', 'setBadge', [count]))?.success === true

  bus.on('user:login-success', () => void registerForUser())
  // A failed registration is repeated when the user returns to the app.
  bus.on('app:enter-foreground', () => void registerForUser())
  onScopeDispose(() => (onMessage = onToken = undefined))

  return {
    status,
    deviceToken,
    isRegistered,
    error,
    init,
    getDeviceToken,
    registerDevice,
    setBadge,
    clearBadge: () => setBadge(0),
    addMessageListener(listener: (message: PushMessage) => void) {
      onMessage = listener
      listen()
    },
    /** Called when the token arrives after `init`. */
    onDeviceToken: (listener: () => void) => void (onToken = listener),
  }
}
