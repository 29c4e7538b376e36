import type { PushMessage } from '@contract/shell'
import type { Ref } from 'vue'
import { ensurePermission } from '@/hooks/permission'
import { usePush } from '@/hooks/use-push'
import { bus } from '@/kit/bus'
import { isFree, openLayer } from '@/kit/layers'
import { pageList, parseAddress, switchTab } from '@/kit/pages'
import { storage } from '@/kit/storage'
import { withTimeout } from '@/kit/with-timeout'
import { useUserStore } from '@/store/modules/user'
import { guardedNavigateTo, type PageUrl } from '@/utils/navigation'
import { leaveInheritedPages } from '@/utils/navigation/inherited-pages'
import { retryUntilAccepted } from '@/utils/navigation/retry-until-accepted'
import { hasPrivacyConsent } from '@/utils/privacy-consent'
import { PROMPT_TIME } from './use-app-lock'

const ASKED_KEY = 'varnel:startup:push_permission_requested'
const BUSY_PAGES = ['pages/launch/index', 'pages/auth/index', 'pages/common/notification']

/** Pages that act on their query at once, are for signing in, or are unfinished. A push message never opens them. */
const BLOCKED_PAGES = [
  'pages/launch/',
  'pages/auth/',
  'pages/common/',
  'pages/login/phone',
  'pages/login/code',
  'pages/login/one-click',
  'pages/user/settings/general',
  'pages/user/settings/password-edit',
  'pages/vault/file-preview',
  'pages/vault/export-preview',
  'pages/user/region-picker/',
  'pages/examples/',
]

/** Phones may report one tap twice; the page opens once. */
function isOnTop(url: PageUrl): boolean {
  const { route, query } = parseAddress(url)
  const top = pageList().at(-1)
  return top?.route === route && JSON.stringify(top.query) === JSON.stringify(query)
}
/** The app is starting or being unlocked: the first page will replace the one on top. */
function isEntering(): boolean {
  const top = pageList().at(-1)?.route
  return !top || top === 'pages/launch/index' || top === 'pages/auth/index'
}

/** Opens pages from push messages, but only while the app is unlocked. */
export function usePushMessages(isLocked: Ref<boolean>) {
  const user = useUserStore()
  const push = usePush()
  let isReady = false
  let isStarting = false
  let askTimer: ReturnType<typeof setTimeout> | undefined
  let stopOpening = () => {}

  async function initPushOnce(force = false): Promise<void> {
    if (isStarting || (isReady && !force)) return
    isStarting = true
    isReady = (await push.init()) || isReady
    isStarting = false
    if (!isReady) return
    push.clearBadge()
  }
  push.onMessage(handlePushAction)
  push.onDeviceToken(() => void initPushOnce())

  function handlePushAction({ custom }: PushMessage): void {
    const { action, params } = custom ?? {}
    if (action === 'switchTab' && params?.tab) switchTab({ url: params.tab })
    if (action !== 'navigate' || !params?.page || !user.token) return
    const route = params.page.replace(/^\/+/, '')
    if (BLOCKED_PAGES.some((blocked) => route.startsWith(blocked))) return
    // If there is no such page, the page stack rejects the address.
    const url = `/${route}` as PageUrl
    stopOpening()
    // Wait until the app is unlocked and its first page is open, or the launch or lock page would stay below. Above an
    // heir's pages the new one would show the owner's data.
    const open = (page: Parameters<typeof guardedNavigateTo>[0]) =>
      !isLocked.value && !isEntering() && !leaveInheritedPages() && guardedNavigateTo(page)
    stopOpening = retryUntilAccepted(open, { url, scope: 'app' }, () => !isOnTop(url))
  }

  bus.on('auth:success', () => schedulePushPermissionAsk(800))
  bus.on('user:session-ended', () => stopOpening())

  const wasAsked = () => String(storage.get(ASKED_KEY)) === 'true'

  function schedulePushPermissionAsk(delay = 1200): void {
    if (askTimer || wasAsked() || !hasPrivacyConsent() || !user.token) return
    askTimer = setTimeout(() => {
      askTimer = undefined
      void askPushPermissionOnce()
    }, delay)
  }

  function cancelPushPermissionAsk(): void {
    clearTimeout(askTimer)
    askTimer = undefined
  }

  /** Once per installation, whatever the answer, and when nothing else is in front. */
  async function askPushPermissionOnce(): Promise<void> {
    const top = pageList().at(-1)?.route
    if (!hasPrivacyConsent() || wasAsked() || !user.token || isLocked.value) return
    if (!top || BUSY_PAGES.includes(top) || !isFree()) return schedulePushPermissionAsk()
    storage.set(ASKED_KEY, true)
    // Nothing else comes between the system's question and ours.
    const endLayer = openLayer({})
    const asked = ensurePermission('push', '通知权限申请', '开启通知权限后，可及时接收消息提醒与重要通知。')
    await withTimeout(asked, PROMPT_TIME)
    endLayer()
  }

  return { initPushOnce, schedulePushPermissionAsk, cancelPushPermissionAsk }
}
