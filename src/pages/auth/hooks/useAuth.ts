import { computed, onUnmounted, ref } from 'vue'
import { BiometricAuthBridge, resolveStartupAuthMethod } from '@/hooks/use-biometric'
import { useThisPage } from '@/hooks/useThisPage'
import { closeSplash } from '@/kit/app'
import { bus } from '@/kit/bus'
import { onBackPress, onShow, usePopGesture } from '@/kit/pages'
import { useAppLockStore } from '@/store/modules/app-lock'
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
import { call } from '@/utils/request'
import {
  hasStartupPassword,
  mustProveBeforeNewPassword,
  noteBiometricProof,
} from '@/utils/session/startup-password'
import { classifyBiometricUnavailable, isBiometricLockout } from '../biometric-errors'

/** A prompt of the phone takes every tap: one that reaches the page after this time says that none has come. */
const PROMPT_APPEARS = 5000
/** The end of a prompt can bring the app back to the front; that return asks for no further prompt. */
const PROMPT_CLOSES = 1000

type NativeStatus = 'checking' | 'authenticating' | 'success' | 'failed' | 'cancelled' | 'locked'

/** Asks for a proof: by the phone's own biometrics, or by the startup password where these can't serve. */
export function useAuth() {
  const user = useUserStore()
  const lock = useAppLockStore()
  const { isOpen, leave } = useThisPage()
  const popGesture = usePopGesture()
  const isPrivateMode = ref(false)
  const titlePrefix = computed(() => (isPrivateMode.value ? '私密模式 - ' : ''))
  let redirect: PageUrl | undefined
  let isPlainStart = false

  const nativeAuthStatus = ref<NativeStatus>('checking')
  /** Without it the page speaks of the phone's own prompt. */
  const passwordMode = ref<'set' | 'verify'>()
  /** A new number makes a new form. */
  const passwordForm = ref(0)

  let isChecking = false
  /** When the prompt appeared that is still to be answered. */
  let promptedAt: number | undefined
  let promptEndedAt = -Infinity
  /** A proof has been given, or the private mode given up. */
  let isLeaving = false

  onPageLoad('pages/auth/index', (query) => {
    isPrivateMode.value = query.from === 'private_mode'
    isPlainStart = !query.redirect && query.from !== 'resume' && !isPrivateMode.value
    redirect = query.redirect as PageUrl | undefined
    user.setUnlocked(false)
    // The launch page may have been replaced before it lifted the splash screen.
    closeSplash()
  })

  onShow(() => {
    // Locked again before this page had gone: the former proof is used up.
    if (lock.isResumeAuthActive && !isPrivateMode.value) isLeaving = false
    setSwipeBack()
    if (performance.now() - promptEndedAt > PROMPT_CLOSES) void ask()
  })

  onUnmounted(clearAuthEntered)

  bus.on('app:enter-background', () => {
    // Digits typed before must not open the app for whoever comes back.
    passwordForm.value++
    // A form of the private mode must not be what a returning person finds in place of the lock.
    if (isPrivateMode.value && promptedAt === undefined) goBack()
  })

  function setSwipeBack(): void {
    popGesture.value = isPrivateMode.value && isLeaving ? 'close' : 'none'
  }

  /** At each show anew: meanwhile fingers may have been enrolled, locked out or forgiven. */
  async function ask(): Promise<void> {
    if (isChecking || isLeaving || promptedAt !== undefined) return
    isChecking = true
    const canPrompt = await hasBiometrics()
    isChecking = false
    if (!isOpen() || isLeaving) return
    if (canPrompt) void startNativeAuth()
    else await askPassword()
  }

  /** Asked twice before it costs a text message: one slow answer of the phone says nothing. */
  async function hasBiometrics(): Promise<boolean> {
    const canServe = async () => (await resolveStartupAuthMethod()) === 'biometric'
    return (await canServe()) || (mustProveBeforeNewPassword(user.userInfo?.id) && (await canServe()))
  }

  async function startNativeAuth(): Promise<void> {
    const startedAt = performance.now()
    promptedAt = startedAt
    passwordMode.value = undefined
    nativeAuthStatus.value = 'authenticating'
    if (isPlainStart) markAuthEntered()
    const answer = await BiometricAuthBridge.authenticate(titlePrefix.value)
    if (isPlainStart) closeAuthInterval()
    // Given up meanwhile, it no longer counts.
    if (!isOpen() || promptedAt !== startedAt) return
    promptedAt = undefined
    promptEndedAt = performance.now()
    const { success, cancelled, code, message } = answer
    if (success) succeedByBiometrics()
    else if (cancelled) cancel()
    else if (isBiometricLockout(code, message)) nativeAuthStatus.value = 'locked'
    else if (isPrivateMode.value) cancel()
    else if (classifyBiometricUnavailable(code, message)) void askPassword()
    else nativeAuthStatus.value = 'failed'
  }

  async function askPassword(): Promise<void> {
    const isKnown = await knowsOwner()
    if (!isOpen() || isLeaving) return
    const userId = user.userInfo?.id
    const mustProve = mustProveBeforeNewPassword(userId)
    const mode = hasStartupPassword(userId) ? 'verify' : 'set'
    nativeAuthStatus.value = 'failed'
    passwordMode.value = isKnown && !mustProve ? mode : undefined
    if (isKnown && mustProve) leave(guardedNavigateTo, { url: '/pages/user/settings/reset-password' })
  }

  /** Without a name his password can't be found, and whoever holds the phone would be asked to set a new one. */
  async function knowsOwner(): Promise<boolean> {
    if (user.userInfo?.id) return true
    const [error, answer] = await call('user/info', {}, { isShowToast: false })
    if (answer?.user) user.setUserInfo({ ...user.userInfo, ...answer.user })
    return !error
  }

  function cancel(): void {
    nativeAuthStatus.value = 'cancelled'
    dismiss()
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
    if (isLeaving) return
    nativeAuthStatus.value = 'success'
    user.setUnlocked(true)
    bus.emit('auth:success')
    clearRouting()
    if (redirect) {
      forgetSavedRoute()
      isLeaving = true
      return leave(guardedReLaunch, { url: redirect })
    }
    if (isPrivateMode.value) bus.emit('private-mode-auth:success')
    goBack()
  }

  /** To the page that was covered, or to the home page where there is none. */
  function goBack(): void {
    isLeaving = true
    setSwipeBack()
    leave(navigateBackWithFallback, { animationType: 'none' })
  }

  function tapScreen(): void {
    if (passwordMode.value || isLeaving) return
    if (promptedAt === undefined) {
      if (nativeAuthStatus.value !== 'locked') void ask()
    } else if (performance.now() - promptedAt > PROMPT_APPEARS) {
      promptedAt = undefined
      if (isPrivateMode.value) cancel()
      else void askPassword()
    }
  }

  onBackPress(() => !isPrivateMode.value && !isLeaving)

  return {
    isPrivateMode,
    titlePrefix,
    nativeAuthStatus,
    passwordMode,
    passwordForm,
    tapScreen,
    succeed,
    dismiss,
  }
}
