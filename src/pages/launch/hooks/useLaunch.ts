import { useTimeoutFn } from '@vueuse/core'
import { computed, onBeforeUnmount, ref, watch } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { closeSplash, isAppSeen, quit } from '@/kit/app'
import { bus } from '@/kit/bus'
import { onLoad } from '@/kit/pages'
import { storage } from '@/kit/storage'
import { platform } from '@/kit/system'
import { withTimeout } from '@/kit/with-timeout'
import { useOneClick } from '@/pages/login'
import { useUserStore } from '@/store/modules/user'
import {
  clearLaunchPageActive,
  clearLogoutRestartGuard,
  forgetLogoutMessage,
  isLogoutRestartGuardActive,
  markLaunchPageActive,
  readLogoutMessage,
} from '@/utils/logout-state'
import { guardedRedirectTo, type PageUrl } from '@/utils/navigation'
import { clearRouting, routingSince } from '@/utils/navigation/start-route'
import {
  grantPrivacyConsent,
  hasPrivacyConsent,
  logBlockedActionBeforeConsent,
  reportConsentAction,
  shouldRequirePrivacyConsent,
} from '@/utils/privacy-consent'
import { resolveNextUrl } from '@/utils/session/sign-in'
import { isBackgroundAuthEnabled } from '@/utils/session/startup-password'
import { happenedWithin } from '@/utils/time-window'
import { toastHelper } from '@/utils/toast'

type State =
  /** The page is empty below the splash screen. With a stored session it isn't shown at all. */
  | 'opening'
  /** The App is opening the first page for the stored session: only the picture shows. */
  | 'waiting'
  /** The user must accept the privacy terms. */
  | 'asking'
  | 'ready'
  /** The terms are accepted; one-tap sign-in is being prepared. */
  | 'preparing'
  | 'leaving'
  /** The page was replaced: timers, answers and taps have no effect. */
  | 'closed'

const transitions: Record<State, State[]> = {
  opening: ['waiting', 'asking', 'ready'],
  waiting: ['ready'],
  asking: ['preparing', 'ready'],
  ready: ['asking', 'leaving'],
  preparing: ['leaving'],
  leaving: ['ready'],
  closed: [],
}

const ROUTING_TIME = 3000
const MIN_WAIT = 200
const ONE_TAP_TIMEOUT = 2000
const CARRIER_TIMEOUT = 3000
const MESSAGE_TIME = 2400

/** Opens the first page after the start: sign-in, lock or home. */
export function useLaunch() {
  const user = useUserStore()
  const page = useThisPage()
  const { initAndPreLogin, onOneClickLogin } = useOneClick()

  const state = ref<State>('opening')
  const message = ref('')
  const isReadable = computed(() => message.value !== '' && isAppSeen.value && state.value !== 'waiting')
  let isOneTapReady = false
  let waitTime = 0

  const messageTimer = useTimeoutFn(endMessage, MESSAGE_TIME, { immediate: false })
  const waitTimer = useTimeoutFn(openNextPage, () => waitTime, { immediate: false })

  /** Returns false if the current state doesn't allow this change. */
  function changeState(next: State): boolean {
    if (!transitions[state.value].includes(next)) return false
    state.value = next
    return true
  }

  const hasSession = () => user.token !== '' && !isLogoutRestartGuardActive()

  function open(): void {
    markLaunchPageActive()
    if (isLogoutRestartGuardActive()) {
      user.logout()
      clearLogoutRestartGuard()
    }
    if (!hasSession()) return welcome()
    const routedAgo = Date.now() - routingSince()
    if (!happenedWithin(ROUTING_TIME, routingSince())) return openNextPage()
    waitTime = Math.max(ROUTING_TIME - routedAgo, MIN_WAIT)
    changeState('waiting')
    waitTimer.start()
  }

  function welcome(): void {
    showMessage(readLogoutMessage())
    if (shouldRequirePrivacyConsent(false)) return void changeState('asking')
    changeState('ready')
    void prepareOneTap()
  }

  function showMessage(text: string): void {
    toastHelper.hideToast()
    if (text) message.value = text
  }

  /** After some time, or by a tap on the button below it: what nobody could read is shown again by the next start. */
  function endMessage(): void {
    forgetLogoutMessage()
    message.value = ''
  }

  /** If this takes too long, the user signs in by SMS and a later answer is ignored. */
  async function prepareOneTap(): Promise<void> {
    isOneTapReady = hasPrivacyConsent() && (await initAndPreLogin(ONE_TAP_TIMEOUT))
  }

  function openNextPage(): void {
    clearRouting()
    storage.remove('varnel:inherit:mode')
    clearLaunchPageActive()
    if (hasSession()) {
      if (isBackgroundAuthEnabled()) closeSplash()
      openPage(resolveNextUrl())
    } else if (isOneTapReady) {
      // Try this only once: after a failure the next tap opens the phone page.
      isOneTapReady = false
      void withTimeout(onOneClickLogin(true), CARRIER_TIMEOUT).then(() => changeState('ready'))
    } else openPage('/pages/login/phone')
  }

  const openPage = (url: PageUrl) => page.leave(guardedRedirectTo, { url, fail: () => changeState('ready') })

  function start(): void {
    if (message.value) endMessage()
    if (shouldRequirePrivacyConsent(user.token !== '')) changeState('asking')
    else if (changeState('leaving')) openNextPage()
  }

  async function agree(): Promise<void> {
    if (!changeState('preparing')) return
    grantPrivacyConsent('launch_dialog')
    reportConsentAction('goNextPage')
    await prepareOneTap()
    if (changeState('leaving')) openNextPage()
  }

  function disagree(): void {
    logBlockedActionBeforeConsent('useApp')
    if (platform() === 'android') quit()
    if (platform() === 'ios') changeState('ready')
  }

  watch([message, isReadable], () => (isReadable.value ? messageTimer.start() : messageTimer.stop()))
  onLoad(open)
  bus.on('varnel:logout:message', showMessage)
  onBeforeUnmount(() => {
    state.value = 'closed'
    clearLaunchPageActive()
  })

  return { state, message, start, agree, disagree }
}
