import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createApp, defineComponent, h } from 'vue'
import { onAppHide, onAppShow, runApp } from '@/kit/app'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { defineRoutes, navigateBack, navigateTo, onUnload, pageList, reLaunch } from '@/kit/pages'
import PageStack from '@/kit/pages/PageStack.vue'
import { useAppLockStore } from '@/store/modules/app-lock'
import { getSafeBoxToken, useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { guardedNavigateTo, resetNavigationLock } from '@/utils/navigation'
import { setBackgroundAuthEnabled } from '@/utils/startup-password'
import { useAppLock } from './use-app-lock'

const AUTH = 'pages/auth/index'
const CARD = 'pages/common/notification'
const blank = defineComponent(() => () => h('i'))
const authPage = defineComponent(() => {
  onUnload(() => bus.emit('resume-auth:end'))
  return () => h('i')
})

const go = (navigate: (options: { url: string; complete: () => void }) => void, url = '') =>
  new Promise<void>((complete) => navigate({ url, complete }))
const top = () => pageList().at(-1)?.route
/** Every window of grace is over. */
const later = () => vi.setSystemTime(Date.now() + 2000)
const rest = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

let lock: ReturnType<typeof useAppLock>

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  setActivePinia(createPinia())
  const route = { window: {}, load: async () => blank }
  defineRoutes({ home: route, other: route, [CARD]: route, [AUTH]: { ...route, load: async () => authPage } })
  document.body.innerHTML = '<div id="app"></div>'
  const app = createApp(() => h(PageStack))
  app.runWithContext(() => (lock = useAppLock()))
  await runApp(app, '/home')
  onAppShow(() => lock.onReturn())
  onAppHide(() => lock.onLeave())
})

afterAll(() => void vi.useRealTimers())

beforeEach(async () => {
  await go(reLaunch, '/home')
  resetNavigationLock('app')
  setBackgroundAuthEnabled(true)
  useUserStore().token = 'token'
  useUserStore().setUnlocked(true)
  const state = useAppLockStore()
  state.setPicking(false)
  state.setPermissionPromptActive(false)
  state.clearSkipNextHideClearToken()
  useSafeVaultStore().setSafeBoxToken('vault')
  later()
})

/** Leaves and comes back; answers whether the app asked for a proof. */
async function trip(length = 0): Promise<boolean> {
  controls.raise('hideApp')
  vi.setSystemTime(Date.now() + length)
  controls.raise('showApp')
  await rest(50)
  return top() === AUTH
}

const openPrompt = () => {
  useAppLockStore().setPermissionPromptActive(true)
  useAppLockStore().markSkipNextHideClearToken()
}
const HOUR = 3_600_000

const trips: [name: string, before: () => void, asks: boolean, vaultStaysOpen: boolean, length?: number][] = [
  ['a plain trip', () => {}, true, true],
  ['with the lock switched off', () => setBackgroundAuthEnabled(false), false, false],
  ['announced by a page', () => bus.emit('resume-auth:suppress-once'), false, true],
  ['right after unlocking', () => bus.emit('auth:success'), false, true],
  ['to a picker', () => useAppLockStore().setPicking(true), false, true],
  ['to a picker, for an hour', () => useAppLockStore().setPicking(true), true, true, HOUR],
  ['to a permission prompt', openPrompt, false, true],
  ['to a permission prompt, for an hour', openPrompt, true, true, HOUR],
]

test.each(trips)('%s', async (_, before, asks, vaultStaysOpen, length) => {
  before()
  expect(await trip(length)).toBe(asks)
  expect(getSafeBoxToken() !== '').toBe(vaultStaysOpen)
})

test('a picker keeps the vault open for its own trip only', async () => {
  setBackgroundAuthEnabled(false)
  useAppLockStore().markSkipNextHideClearToken()
  await trip()
  expect(getSafeBoxToken()).toBe('vault')
  later()
  await trip()
  expect(getSafeBoxToken()).toBe('')
})

test('the lock comes although another navigation was under way', async () => {
  guardedNavigateTo({ url: '/other', scope: 'app' })
  await trip()
  await expect.poll(top, { timeout: 3000 }).toBe(AUTH)
})

test('a notification card does not hide that a proof is due', async () => {
  await go(navigateTo, `/${CARD}`)
  expect(await trip()).toBe(false)
  await go(navigateBack)
  lock.settleAfterCard()
  await expect.poll(top).toBe(AUTH)
})
