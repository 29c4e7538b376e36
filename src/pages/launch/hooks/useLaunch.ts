import { useTimeoutFn } from '@vueuse/core'
import { onBeforeUnmount, ref } from 'vue'
import { useThisPage } from '@/hooks/useThisPage'
import { closeSplash, quit } from '@/kit/app'
import { bus } from '@/kit/bus'
import { onLoad } from '@/kit/pages'
import { storage } from '@/kit/storage'
import { platform } from '@/kit/system'
import { useOneClick } from '@/pages/login'
import { useUserStore } from '@/store/modules/user'
import {
  clearLaunchPageActive,
  clearLogoutRestartGuard,
  consumeLogoutMessage,
  isLogoutRestartGuardActive,
  markLaunchPageActive,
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
import { toastHelper } from '@/utils/toast'
import { within } from '@/utils/within'

type State =
  /** Nothing is drawn, the splash screen covers the page: a stored session passes through without a stop. */
  | 'opening'
  /** The App is leading the stored session away: only the picture shows. */
  | 'yielding'
  /** The privacy terms are to be accepted. */
  | 'asking'
  | 'inviting'
  /** The terms are accepted, one-tap sign-in gets ready. */
  | 'preparing'
  | 'leaving'
  /** Replaced: whatever comes now, a timer, an answer or a tap, changes nothing. */
  | 'gone'

const moves: Record<State, State[]> = {
  opening: ['yielding', 'asking', 'inviting'],
  yielding: ['inviting'],
  asking: ['preparing', 'inviting'],
  inviting: ['asking', 'leaving'],
  preparing: ['leaving'],
  leaving: ['inviting'],
  gone: [],
}

const ROUTING_WINDOW = 3000
const SHORTEST_YIELD = 200
const ONE_TAP_LIMIT = 2000
const CARRIER_PATIENCE = 3000
const MESSAGE_SHOWN = 2400

/** The way from the start of the app to the first page that is somebody's own: sign-in, lock or home. */
export function useLaunch() {
  const user = useUserStore()
  const page = useThisPage()
  const { initAndPreLogin, onOneClickLogin } = useOneClick()

  const state = ref<State>('opening')
  const message = ref('')
  let isOneTapReady = false
  let yieldTime = 0

  const forgetMessage = useTimeoutFn(() => (message.value = ''), MESSAGE_SHOWN, { immediate: false })
  const endOfYield = useTimeoutFn(goOn, () => yieldTime, { immediate: false })

  /** False when this move does not lead on from where the page stands. */
  function move(next: State): boolean {
    if (!moves[state.value].includes(next)) return false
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
    const isAppRouting = routedAgo >= 0 && routedAgo < ROUTING_WINDOW
    if (!isAppRouting) return goOn()
    yieldTime = Math.max(ROUTING_WINDOW - routedAgo, SHORTEST_YIELD)
    move('yielding')
    endOfYield.start()
  }

  function welcome(): void {
    say(consumeLogoutMessage())
    if (shouldRequirePrivacyConsent(false)) return void move('asking')
    move('inviting')
    void prepareOneTap()
  }

  function say(text: string): void {
    toastHelper.hideToast()
    if (!text) return
    message.value = text
    forgetMessage.start()
  }

  /** Whoever can't wait for the carrier goes on by SMS: a later answer no longer counts. */
  async function prepareOneTap(): Promise<void> {
    isOneTapReady = hasPrivacyConsent() && (await initAndPreLogin({ timeoutMs: ONE_TAP_LIMIT }))
  }

  function goOn(): void {
    clearRouting()
    storage.remove('varnel:inherit:mode')
    clearLaunchPageActive()
    if (hasSession()) {
      if (isBackgroundAuthEnabled()) closeSplash()
      leaveFor(resolveNextUrl())
    } else if (isOneTapReady) {
      // Tried once: where the carrier fails or stays silent, the next tap leads to the phone page.
      isOneTapReady = false
      void within(CARRIER_PATIENCE, onOneClickLogin(true), undefined).then(() => move('inviting'))
    } else leaveFor('/pages/login/phone')
  }

  const leaveFor = (url: PageUrl) => page.leave(guardedRedirectTo, { url, fail: () => move('inviting') })

  function start(): void {
    storage.set('varnel:has_launched', 'true')
    if (shouldRequirePrivacyConsent(user.token !== '')) move('asking')
    else if (move('leaving')) goOn()
  }

  async function agree(): Promise<void> {
    if (!move('preparing')) return
    grantPrivacyConsent('launch_dialog')
    reportConsentAction('goNextPage')
    await prepareOneTap()
    if (move('leaving')) goOn()
  }

  function disagree(): void {
    logBlockedActionBeforeConsent('useApp')
    if (platform() === 'android') quit()
    if (platform() === 'ios') move('inviting')
  }

  onLoad(open)
  bus.on('varnel:logout:message', say)
  onBeforeUnmount(() => {
    state.value = 'gone'
    clearLaunchPageActive()
  })

  return { state, message, start, agree, disagree }
}
