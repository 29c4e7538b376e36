import { computed, onUnmounted, ref } from 'vue'
import { clearAuthEntered, closeAuthInterval, markAuthEntered } from '@/hooks/first-screen'
import { BiometricAuthBridge, resolveStartupAuthMethod } from '@/hooks/use-biometric'
import { useThisPage } from '@/hooks/useThisPage'
import { closeSplash } from '@/kit/app'
import { bus } from '@/kit/bus'
import { onBackPress, onShow, usePopGesture } from '@/kit/pages'
import { pause } from '@/kit/pause'
import { useAppLockStore, withPickerGuard } from '@/store/modules/app-lock'
import { useUserStore } from '@/store/modules/user'
import {
  guardedNavigateTo,
  guardedReLaunch,
  navigateBackWithFallback,
  onPageLoad,
  type PageUrl,
} from '@/utils/navigation'
import { clearRouting, forgetSavedRoute } from '@/utils/navigation/start-route'
import {
  getStartupAuthMethod,
  hasStartupPassword,
  mustProveBeforeNewPassword,
  noteUnlock,
} from '@/utils/session/startup-password'
import { classifyBiometricUnavailable, isBiometricLockout } from '../biometric-errors'

/** The phone's prompt catches all taps. If a tap reaches the page after this time, in ms, no prompt has appeared. */
const PROMPT_OPEN_TIMEOUT = 5000
/** Phones close an unanswered prompt after this time, in ms. */
const PROMPT_TIMEOUT = 30_000
/** Closing a prompt can count as a return to the app, a moment before or after its answer, in ms. */
const PROMPT_CLOSE_TIME = 1000

type NativeStatus = 'checking' | 'authenticating' | 'success' | 'failed' | 'cancelled' | 'locked'

/** Unlocks the app: by the phone's biometrics, or by the startup password if those aren't available. */
export function useAuth() {
  const user = useUserStore()
  const lock = useAppLockStore()
  const { isOpen, isInFront, leave } = useThisPage()
  const popGesture = usePopGesture()
  const isPrivateMode = ref(false)
  const titlePrefix = computed(() => (isPrivateMode.value ? '私密模式 - ' : ''))
  let redirect: PageUrl | undefined
  let isNormalStart = false

  const nativeAuthStatus = ref<NativeStatus>('checking')
  /** Undefined while the phone's own prompt is used. */
  const passwordMode = ref<'set' | 'verify'>()
  /** Why the password is used: the user has chosen it, the phone has no biometrics, or they have failed. */
  const passwordReason = ref<'chosen' | 'unavailable' | 'refused'>('chosen')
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
    popGesture.value = isPrivateMode.value ? 'close' : 'none'
    // The launch page may have been replaced before it closed the splash screen.
    closeSplash()
  })

  onShow(() => {
    // Locked again before this page has closed: the user must unlock again.
    if (lock.isResumeAuthActive && !isPrivateMode.value) isLeaving = false
    if (promptedAt !== undefined) void replacePrompt(promptedAt)
    else if (performance.now() - promptEndedAt > PROMPT_CLOSE_TIME) void authenticate()
  })

  onUnmounted(clearAuthEntered)

  bus.on('app:enter-background', () => {
    // Clear typed digits: another user may return.
    passwordForm.value++
    // The private mode page must not replace the lock after a return.
    if (isPrivateMode.value && promptedAt === undefined) goBack()
  })

  /** Phones end the prompt when the user leaves the app, and some never answer it then. */
  async function replacePrompt(oldPrompt: number): Promise<void> {
    await pause(PROMPT_CLOSE_TIME)
    if (promptedAt !== oldPrompt || !isInFront()) return
    promptedAt = undefined
    await authenticate()
  }

  /** Runs at each show: the phone's biometrics may have changed meanwhile. */
  async function authenticate(): Promise<void> {
    if (isChecking || isLeaving || promptedAt !== undefined) return
    isChecking = true
    const canPrompt = await hasBiometrics()
    isChecking = false
    if (!isOpen() || isLeaving) return
    if (canPrompt) return startNativeAuth()
    nativeAuthStatus.value = 'failed'
    await askPassword(getStartupAuthMethod() === 'password' ? 'chosen' : 'unavailable')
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
    const ask = () => BiometricAuthBridge.authenticate(titlePrefix.value)
    // On some phones the prompt hides the app, which is open in the private mode.
    const answer = isPrivateMode.value ? await withPickerGuard(ask, PROMPT_TIMEOUT) : await ask()
    if (isNormalStart) closeAuthInterval()
    // Ignore the answer if the prompt was cancelled meanwhile.
    if (!isOpen() || promptedAt !== startedAt) return
    promptedAt = undefined
    promptEndedAt = performance.now()
    const { success, cancelled, code, message } = answer ?? { success: false, cancelled: true }
    if (success) return succeed()
    const status = cancelled ? 'cancelled' : isBiometricLockout(code, message) ? 'locked' : 'failed'
    if (isPrivateMode.value && status !== 'locked') return dismiss()
    nativeAuthStatus.value = status
    if (classifyBiometricUnavailable(code, message)) await askPassword('unavailable')
    else if (hasStartupPassword(user.userInfo?.id)) await askPassword('refused')
  }

  async function askPassword(reason: typeof passwordReason.value): Promise<void> {
    // Without the user's id the stored password can't be found, and the app would ask for a new one.
    const isKnown = await user.ensureUserKnown()
    if (!isOpen() || isLeaving) return
    const userId = user.userInfo?.id
    const mustProve = mustProveBeforeNewPassword(userId)
    const mode = hasStartupPassword(userId) ? 'verify' : 'set'
    passwordReason.value = reason
    passwordMode.value = isKnown && !mustProve ? mode : undefined
    if (isKnown && mustProve) leave(guardedNavigateTo, { url: '/pages/user/settings/reset-password' })
  }

  /** Only the private mode page can be closed without unlocking. */
  function dismiss(): void {
    nativeAuthStatus.value = 'cancelled'
    goBack()
  }

  /** Outside the private mode the phone's prompt opens again. */
  function closePassword(): void {
    if (isPrivateMode.value) return dismiss()
    passwordMode.value = undefined
    void authenticate()
  }

  function openReset(): void {
    if (isPrivateMode.value) dismiss()
    else guardedNavigateTo({ url: '/pages/user/settings/reset-password' })
  }

  function succeed(): void {
    if (isLeaving) return
    noteUnlock(user.userInfo?.id)
    nativeAuthStatus.value = 'success'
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
    leave(navigateBackWithFallback, { animationType: 'none' })
  }

  function tapScreen(): void {
    if (passwordMode.value || isLeaving) return
    if (promptedAt === undefined) void authenticate()
    else if (performance.now() - promptedAt > PROMPT_OPEN_TIMEOUT) {
      promptedAt = undefined
      nativeAuthStatus.value = 'failed'
      if (isPrivateMode.value) dismiss()
      else void askPassword('refused')
    }
  }

  onBackPress(() => !isPrivateMode.value && !isLeaving)

  return {
    isPrivateMode,
    titlePrefix,
    nativeAuthStatus,
    passwordMode,
    passwordReason,
    passwordForm,
    tapScreen,
    succeed,
    closePassword,
    openReset,
  }
}
