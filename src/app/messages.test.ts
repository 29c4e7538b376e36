import '@/kit/stand-ins'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { ref } from 'vue'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { pageList } from '@/kit/pages'
import { pause } from '@/kit/pause'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { currentRoute, open, runPages, service, tap } from '@/testing/pages'
import { usePushMessages } from './use-push-messages'
import { useSiteNotifications } from './use-site-notifications'

const HOME = 'pages/home/index'
const CARD = 'pages/common/notification'
const STORY = 'pages/story/detail'
const CLOSED = [
  'pages/auth/index',
  'pages/launch/index',
  'pages/login/phone',
  'pages/vault/file-preview',
  'pages/user/settings/general',
  'pages/user/settings/password-edit',
]

const isLocked = ref(false)
let notifications: ReturnType<typeof useSiteNotifications>

beforeAll(async () => {
  await runPages({}, [HOME, CARD, STORY, ...CLOSED])
  storage.set('varnel:privacy:consent', 'true')
  // The device is never registered: a tapped message opens its page all the same.
  const register = new Promise<never>(() => {})
  service.answers = { register, site_notifications: { notifications: [{ title: '生日' }] } }
  notifications = useSiteNotifications(isLocked)
  void usePushMessages(isLocked).initPushOnce()
})

beforeEach(async () => {
  isLocked.value = false
  useUserStore().setToken('token')
  await open(`/${HOME}`)
})

const tapMessage = (page: string) =>
  controls.raise('push', { type: 'click', data: { custom: { action: 'navigate', params: { page } } } })

test.each(CLOSED)('a message does not open %s', async (page) => {
  tapMessage(`/${page}`)
  await pause(50)
  expect(currentRoute()).toBe(HOME)
})

test('a message that is reported twice opens its page once', async () => {
  tapMessage(`${STORY}?id=7`)
  tapMessage(`${STORY}?id=7`)
  await expect.poll(currentRoute).toBe(STORY)
  await pause(1000)
  expect(pageList().map(({ route }) => route)).toEqual([HOME, STORY])
})

test('a message that has started the app opens its page above the first one', async () => {
  await open('/pages/launch/index')
  tapMessage(STORY)
  await pause(300)
  expect(currentRoute()).toBe('pages/launch/index')
  await open(`/${HOME}`)
  await expect.poll(() => pageList().map(({ route }) => route)).toEqual([HOME, STORY])
})

test('a message waits for the unlock, and ends with the session', async () => {
  isLocked.value = true
  tapMessage(STORY)
  await pause(300)
  expect(currentRoute()).toBe(HOME)
  isLocked.value = false
  await expect.poll(currentRoute).toBe(STORY)

  await open(`/${HOME}`)
  isLocked.value = true
  tapMessage(STORY)
  useUserStore().logout()
  tapMessage(STORY)
  isLocked.value = false
  await pause(300)
  expect(currentRoute()).toBe(HOME)
})

test('announcements wait for the unlock, and until the question for notifications is answered', async () => {
  isLocked.value = true
  await notifications.fetchSiteNotifications()
  await pause(1100)
  expect(currentRoute()).toBe(HOME)
  isLocked.value = false
  // The announcement is due while the system's own dialog is open, which doesn't hide the app on every phone.
  controls.set('permissions.request', {
    delay: 1000,
    answer: { refused: ['POST_NOTIFICATIONS'], blocked: [] },
  })
  bus.emit('auth:success')
  await expect.poll(() => document.body.innerText).toContain('通知权限申请')
  await pause(500)
  expect(currentRoute()).toBe(HOME)
  tap('取消')
  await expect.poll(currentRoute).toBe(CARD)
})
