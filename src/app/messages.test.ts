import '@/kit/stand-ins'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { ref } from 'vue'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { openLayer } from '@/kit/layers'
import { pageList } from '@/kit/pages'
import { pause } from '@/kit/pause'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { currentRoute, open, runPages, service } from '@/testing/pages'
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
  storage.set('varnel:startup:push_permission_requested', true)
  service.answers = { register: {}, site_notifications: { notifications: [{ title: '生日' }] } }
  notifications = useSiteNotifications(isLocked)
  await usePushMessages(isLocked).initPushOnce()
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
  await pause(1200)
  expect(pageList().map(({ route }) => route)).toEqual([HOME, STORY])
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

test('announcements wait for the unlock, and until no dialog lies above the page', async () => {
  isLocked.value = true
  await notifications.fetchSiteNotifications()
  await pause(1100)
  expect(currentRoute()).toBe(HOME)
  isLocked.value = false
  const closeDialog = openLayer({})
  bus.emit('auth:success')
  await pause(1600)
  expect(currentRoute()).toBe(HOME)
  closeDialog()
  await expect.poll(currentRoute, { timeout: 3000 }).toBe(CARD)
})
