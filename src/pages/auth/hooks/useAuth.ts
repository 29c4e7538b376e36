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
import {
  hasStartupPassword,
  mustProveBeforeNewPassword,
  noteBiometricProof,
} from '@/utils/session/startup-password'
import { classifyBiometricUnavailable, isBiometricLockout } from '../biometric-errors'

/** The phone's prompt catches all taps. If a tap reaches the page after this time, in ms, no prompt has appeared. */
const PROMPT_OPEN_TIMEOUT = 5000
/** Closing a prompt can count as a return to the app. Within this time, in ms, that opens no new prompt. */
const PROMPT_CLOSE_TIME = 1000

type NativeStatus = 'checking' | 'authenticating' | 'success' | 'failed' | 'cancelled' | 'locked'

/** Unlocks the app: by the phone's biometrics, or by the startup password if those aren't available. */
export function useAuth() {
  const user = useUserStore()
  const lock = useAppLockStore()
  const { isOpen, leave } = useThisPage()
  const popGesture = usePopGesture()
  const isPrivateMode = ref(false)
  const titlePrefix = computed(() => (isPrivateMode.value ? '私密模式 - ' : ''))
  let redirect: PageUrl | undefined
  let isNormalStart = false

  const nativeAuthStatus = ref<NativeStatus>('checking')
  /** Undefined while the phone's own prompt is used. */
  const passwordMode = ref<'set' | 'verify'>()
  /** A new number resets the password form. */
  const passwordForm = ref(0)

  let isChecking = false
  /** When the open prompt appeared; undefined if none is open. */
  let promptedAt: number | undefined
  let promptEndedAt = -Infinity
  /** True after unlocking, or after leaving the private mode. */
  let isLeaving = false

  onPageLoad('pages/auth/index', (query) => {
    isPrivateMode.value = query.from === 'private_mode'
    isNormalStart = !query.redirect && query.from !== 'resume' && !isPrivateMode.value
    redirect = query.redirect as PageUrl | undefined
    user.setUnlocked(false)
    // The launch page may have been replaced before it closed the splash screen.
    closeSplash()
  })

  onShow(() => {
    // Locked again before this page has closed: the user must unlock again.
    if (lock.isResumeAuthActive && !isPrivateMode.value) isLeaving = false
    setSwipeBack()
    if (performance.now() - promptEndedAt > PROMPT_CLOSE_TIME) void authenticate()
  })

  onUnmounted(clearAuthEntered)

  bus.on('app:enter-background', () => {
    // Clear typed digits: another user may return.
    passwordForm.value++
    // The private mode page must not replace the lock after a return.
    if (isPrivateMode.value && promptedAt === undefined) goBack()
  })

  function setSwipeBack(): void {
    popGesture.value = isPrivateMode.value && isLeaving ? 'close' : 'none'
  }

  /** Runs at each show: the phone's biometrics may have changed meanwhile. */
  async function authenticate(): Promise<void> {
    if (isChecking || isLeaving || promptedAt !== undefined) return
    isChecking = true
    const canPrompt = await hasBiometrics()
    isChecking = false
    if (!isOpen() || isLeaving) return
    if (canPrompt) void startNativeAuth()
    else await askPassword()
  }

  /** Asks twice before an SMS code is needed: a single missing answer means nothing. */
  async function hasBiometrics(): Promise<boolean> {
    const isBiometric = async () => (await resolveStartupAuthMethod()) === 'biometric'
    return (await isBiometric()) || (mustProveBeforeNewPassword(user.userInfo?.id) && (await isBiometric()))
  }

  async function startNativeAuth(): Promise<void> {
    const startedAt = performance.now()
    promptedAt = startedAt
    passwordMode.value = undefined
    nativeAuthStatus.value = 'authenticating'
    if (isNormalStart) markAuthEntered()
    const answer = await BiometricAuthBridge.authenticate(titlePrefix.value)
    if (isNormalStart) closeAuthInterval()
    // Ignore the answer if the prompt was cancelled meanwhile.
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
    // Without the user's id the stored password can't be found, and the app would ask for a new one.
    const isKnown = await user.ensureUserKnown()
    if (!isOpen() || isLeaving) return
    const userId = user.userInfo?.id
    const mustProve = mustProveBeforeNewPassword(userId)
    const mode = hasStartupPassword(userId) ? 'verify' : 'set'
    nativeAuthStatus.value = 'failed'
    passwordMode.value = isKnown && !mustProve ? mode : undefined
    if (isKnown && mustProve) leave(guardedNavigateTo, { url: '/pages/user/settings/reset-password' })
  }

  function cancel(): void {
    nativeAuthStatus.value = 'cancelled'
    dismiss()
  }

  /** Only the private mode page can be closed without unlocking. */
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

  /** Opens the page below, or the home page if there is none. */
  function goBack(): void {
    isLeaving = true
    setSwipeBack()
    leave(navigateBackWithFallback, { animationType: 'none' })
  }

  function tapScreen(): void {
    if (passwordMode.value || isLeaving) return
    if (promptedAt === undefined) {
      if (nativeAuthStatus.value !== 'locked') void authenticate()
    } else if (performance.now() - promptedAt > PROMPT_OPEN_TIMEOUT) {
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
