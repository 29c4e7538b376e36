import { computed, onMounted, onUnmounted, ref } from 'vue'
import { BiometricAuthBridge, resolveStartupAuthMethod } from '@/hooks/use-biometric'
import { useThisPage } from '@/hooks/useThisPage'
import { closeSplash } from '@/kit/app'
import { bus } from '@/kit/bus'
import { onBackPress, onShow, pageList, usePopGesture } from '@/kit/pages'
import { useUserStore } from '@/store/modules/user'
import {
  guardedNavigateTo,
  guardedReLaunch,
  navigateBackWithFallback,
  onPageLoad,
  type PageUrl,
} from '@/utils/navigation'
import { clearRouting, forgetSavedRoute } from '@/utils/navigation/start-route'
import { clearAuthEntered, closeAuthInterval, markAuthEntered } from '@/utils/performance'
import {
  hasStartupPassword,
  mustProveBeforeNewPassword,
  noteBiometricProof,
  type StartupAuthMethod,
} from '@/utils/session/startup-password'
import { getSystemInfoCached } from '@/utils/system-info'
import { classifyBiometricUnavailable, isBiometricLockout } from '../biometric-errors'

/** A prompt of the phone takes every tap: one that reaches the page after this time says that none has come. */
const PROMPT_APPEARS = 5000

type Entry = 'launch' | 'resume' | 'private_mode'
type NativeStatus = 'checking' | 'ready' | 'authenticating' | 'success' | 'failed' | 'cancelled' | 'locked'

function isPhone(): boolean {
  const { platform, osName } = getSystemInfoCached()
  return [platform, osName].some((name) => name === 'android' || name === 'ios')
}

/** The prompt of the app lock: the phone's own biometrics, the app's overlay, or the startup password. */
export function useAuth() {
  const user = useUserStore()
  const { isOpen, leave } = useThisPage()
  const popGesture = usePopGesture()
  const entry = ref<Entry>('launch')
  const isPrivateMode = computed(() => entry.value === 'private_mode')
  const titlePrefix = computed(() => (isPrivateMode.value ? '私密模式 - ' : ''))
  let redirect: PageUrl | undefined

  const phone = isPhone()
  const method = ref<StartupAuthMethod>()
  const isPromptVisible = ref(true)
  /** The phone shows a prompt of its own; known only after it was asked. */
  let hasNativePrompt = false
  const nativeAuthStatus = ref<NativeStatus>('checking')
  const overlayGeneration = ref(0)
  const passwordMode = ref<'set' | 'verify' | 'reset first'>('verify')

  let hasSucceeded = false
  let isPrompting = false
  let promptedAt = 0
  let isTimingPrompt = false

  const screen = computed(() => {
    if (!isPromptVisible.value) return 'none'
    if (method.value === 'password') return 'password'
    if (phone) return 'native'
    return method.value && !(isPrivateMode.value && nativeAuthStatus.value === 'cancelled')
      ? 'overlay'
      : 'none'
  })

  const isDone = () => hasSucceeded || user.isUnlocked

  onPageLoad('pages/auth/index', (query) => {
    entry.value = query.from === 'resume' || query.from === 'private_mode' ? query.from : 'launch'
    isPromptVisible.value = query.defer !== '1' || isPrivateMode.value
    redirect = query.redirect as PageUrl | undefined
    user.setUnlocked(false)
    if (entry.value === 'resume') bus.emit('resume-auth:start')
    // The launch page may have been replaced before it lifted the splash screen.
    closeSplash()
  })

  onShow(() => {
    setSwipeBack()
    if (method.value === 'password' && !isDone()) askPassword()
  })

  onMounted(async () => {
    method.value = await resolveStartupAuthMethod()
    if (method.value === 'password') askPassword()
    else if (phone) {
      hasNativePrompt = (await BiometricAuthBridge.checkAvailability()).available
      if (!isOpen()) return
      if (!hasNativePrompt) fallbackToPassword()
      else if (isPromptVisible.value) {
        nativeAuthStatus.value = 'ready'
        void startNativeAuth()
      }
    }
    if (!isPrivateMode.value && isOpen()) bus.on('resume-auth:activate', activate)
  })

  onUnmounted(() => {
    if (isTimingPrompt) clearAuthEntered()
    bus.off('resume-auth:activate', activate)
    if (entry.value === 'resume') bus.emit('resume-auth:end')
  })

  function activate(): void {
    if (isDone() || isPrompting) return
    if (hasNativePrompt) void startNativeAuth()
    else isPromptVisible.value = true
  }

  function onAppLeft(): void {
    // Too many failed attempts are forgiven by the phone in time: whoever comes back may try again.
    if (nativeAuthStatus.value === 'locked') nativeAuthStatus.value = 'ready'
    // A form of the private mode must not be what a returning person finds in place of the lock.
    if (isPrivateMode.value && !isPrompting && !isDone()) goBack()
  }
  bus.on('app:enter-background', onAppLeft)

  function setSwipeBack(): void {
    popGesture.value = isPrivateMode.value && isDone() ? 'close' : 'none'
  }

  async function startNativeAuth(): Promise<void> {
    if (!hasNativePrompt || isPrompting || isDone()) return
    isPrompting = true
    promptedAt = Date.now()
    nativeAuthStatus.value = 'authenticating'
    if (entry.value === 'launch' && !redirect && !isTimingPrompt) {
      isTimingPrompt = true
      markAuthEntered()
    }
    const answer = await BiometricAuthBridge.authenticate(titlePrefix.value)
    if (isTimingPrompt) closeAuthInterval()
    isTimingPrompt = false
    isPrompting = false
    if (!isOpen()) return
    if (answer.success) return succeedByBiometrics()
    if (!hasNativePrompt) return
    const { cancelled, code, message } = answer
    if (cancelled) cancel()
    else if (isBiometricLockout(code, message)) nativeAuthStatus.value = 'locked'
    else if (isPrivateMode.value) cancel()
    else if (classifyBiometricUnavailable(code, message)) fallbackToPassword()
    else nativeAuthStatus.value = 'failed'
  }

  function fallbackToPassword(): void {
    hasNativePrompt = false
    nativeAuthStatus.value = 'failed'
    method.value = 'password'
    isPromptVisible.value = true
    askPassword()
  }

  function askPassword(): void {
    const userId = user.userInfo?.id
    passwordMode.value = hasStartupPassword(userId)
      ? 'verify'
      : mustProveBeforeNewPassword(userId)
        ? 'reset first'
        : 'set'
    if (passwordMode.value === 'reset first') {
      leave(() => guardedNavigateTo({ url: '/pages/user/settings/reset-password' }))
    }
  }

  function cancel(): void {
    nativeAuthStatus.value = 'cancelled'
    overlayGeneration.value++
    if (isPrivateMode.value) dismiss()
  }

  /** Only the private mode may be left without a proof. */
  function dismiss(): void {
    if (!isPrivateMode.value) return
    bus.emit('resume-auth:suppress-once')
    goBack()
  }

  function succeedByBiometrics(): void {
    noteBiometricProof(user.userInfo?.id)
    succeed()
  }

  function succeed(): void {
    if (hasSucceeded) return
    hasSucceeded = true
    nativeAuthStatus.value = 'success'
    user.setUnlocked(true)
    setSwipeBack()
    bus.emit('auth:success')
    if (entry.value === 'resume') bus.emit('resume-auth:end')
    clearRouting()
    if (redirect) {
      forgetSavedRoute()
      return goTo(redirect)
    }
    if (isPrivateMode.value) bus.emit('private-mode-auth:success')
    const hasPageBelow = isPrivateMode.value || (entry.value === 'resume' && pageList().length > 1)
    if (hasPageBelow) goBack()
    else goTo('/pages/home/index')
  }

  const goBack = () => leave(() => navigateBackWithFallback({ animationType: 'none' }))
  const goTo = (url: PageUrl) => leave(() => guardedReLaunch({ url }))

  const giveUpBiometrics = () => (isPrivateMode.value ? cancel() : fallbackToPassword())

  function tapScreen(): void {
    if (screen.value !== 'native' || isDone()) return
    if (!isPrompting) return void (nativeAuthStatus.value !== 'locked' && startNativeAuth())
    if (Date.now() - promptedAt > PROMPT_APPEARS) giveUpBiometrics()
  }

  onBackPress(() => !isPrivateMode.value && !isDone())

  return {
    isPrivateMode,
    titlePrefix,
    screen,
    overlayGeneration,
    nativeAuthStatus,
    passwordMode,
    tapScreen,
    succeed,
    succeedByBiometrics,
    dismiss,
    giveUpBiometrics,
  }
}
