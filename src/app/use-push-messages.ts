import type { Ref } from 'vue'
import { ensurePermission } from '@/hooks/permission'
import { type PushMessage, usePush } from '@/hooks/use-push'
import { bus } from '@/kit/bus'
import { pageList, switchTab } from '@/kit/pages'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { guardedNavigateTo, type PageUrl } from '@/utils/navigation'
import { insist } from '@/utils/navigation/insist'
import { hasPrivacyConsent } from '@/utils/privacy-consent'

const ASKED_KEY = 'varnel:startup:push_permission_requested'
const BUSY_PAGES = ['pages/launch/index', 'pages/auth/index', 'pages/common/notification']

/** Pages that act on their query by themselves: a message from outside never opens them. */
const CLOSED_TO_MESSAGES = [
  'pages/launch/',
  'pages/auth/',
  'pages/common/',
  'pages/vault/file-preview',
  'pages/vault/export-preview',
  'pages/user/region-picker/',
  'pages/examples/',
]

const isAuthPageOnTop = () => pageList().at(-1)?.route === 'pages/auth/index'

/** Push messages lead into the app, but only its unlocked owner. */
export function usePushMessages(isLocked: Ref<boolean>) {
  const user = useUserStore()
  const push = usePush()
  let isUp = false
  let isStarting = false
  let asking: ReturnType<typeof setTimeout> | undefined
  let stopOpening = () => {}

  async function initPushOnce(force = false): Promise<void> {
    if (isStarting || (isUp && !force)) return
    isStarting = true
    isUp = (await push.init()) || isUp
    isStarting = false
    if (!isUp) return
    void push.clearBadge()
    push.addMessageListener(handlePushAction)
  }
  push.onDeviceToken(() => void initPushOnce())

  function handlePushAction({ custom }: PushMessage): void {
    const { action, params } = custom ?? {}
    if (action === 'switchTab' && params?.tab) switchTab({ url: params.tab })
    if (action !== 'navigate' || !params?.page || !user.token) return
    const route = params.page.replace(/^\/+/, '')
    if (CLOSED_TO_MESSAGES.some((closed) => route.startsWith(closed))) return
    // An address of no page is refused by the page stack.
    const url = `/${route}` as PageUrl
    stopOpening()
    // Waits for a proof, and until the lock's page has gone, or that would stay below.
    const open = (page: Parameters<typeof guardedNavigateTo>[0]) =>
      !isLocked.value && !isAuthPageOnTop() && guardedNavigateTo(page)
    stopOpening = insist(open, { url, scope: 'app' })
  }

  bus.on('auth:success', () => schedulePushPermissionAsk(800))
  bus.on('user:session-ended', () => stopOpening())

  const wasAsked = () => String(storage.get(ASKED_KEY)) === 'true'

  function schedulePushPermissionAsk(delay = 1200): void {
    if (asking || wasAsked() || !hasPrivacyConsent() || !user.token) return
    asking = setTimeout(() => {
      asking = undefined
      void askPushPermissionOnce()
    }, delay)
  }

  function cancelPushPermissionAsk(): void {
    clearTimeout(asking)
    asking = undefined
  }

  /** Once an installation, whatever the answer: a refusal is never asked again. */
  async function askPushPermissionOnce(): Promise<void> {
    const top = pageList().at(-1)?.route
    if (!hasPrivacyConsent() || wasAsked() || !user.token || isLocked.value) return
    if (!top || BUSY_PAGES.includes(top)) return
    storage.set(ASKED_KEY, true)
    await ensurePermission('push', '通知权限申请', '开启通知权限后，可及时接收消息提醒与重要通知。')
  }

  return { initPushOnce, schedulePushPermissionAsk, cancelPushPermissionAsk }
}
