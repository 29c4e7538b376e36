import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createApp, defineComponent, h } from 'vue'
import { beginPrompt, endPrompt } from '@/hooks/permission'
import { onAppHide, onAppShow, runApp } from '@/kit/app'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { showModal } from '@/kit/dialogs'
import { defineRoutes, navigateBack, navigateTo, onUnload, pageList, reLaunch } from '@/kit/pages'
import PageStack from '@/kit/pages/PageStack.vue'
import { pause } from '@/kit/pause'
import { useAppLockStore } from '@/store/modules/app-lock'
import { getSafeBoxToken, useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { guardedNavigateTo, resetNavigationLock } from '@/utils/navigation'
import { setBackgroundAuthEnabled } from '@/utils/session/startup-password'
import { useAppLock } from './use-app-lock'

const AUTH = 'pages/auth/index'
const CARD = 'pages/common/notification'
const RESET = 'pages/user/settings/reset-password'
const blank = defineComponent(() => () => h('i'))
const authPage = defineComponent(() => {
  onUnload(() => bus.emit('resume-auth:end'))
  return () => h('i')
})

const go = (navigate: (options: { url: string; complete: () => void }) => void, url = '') =>
  new Promise<void>((complete) => navigate({ url, complete }))
const routes = () => pageList().map(({ route }) => route)
const top = () => routes().at(-1)
/** Every window of grace is over. */
const later = () => vi.advanceTimersByTime(2000)

let lock: ReturnType<typeof useAppLock>

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  setActivePinia(createPinia())
  const route = { window: {}, load: async () => blank }
  defineRoutes({
    home: route,
    'pages/search/index': route,
    [CARD]: route,
    [RESET]: route,
    [AUTH]: { ...route, load: async () => authPage },
  })
  document.body.innerHTML = '<div id="app"></div>'
  const app = createApp(() => h(PageStack))
  app.runWithContext(() => (lock = useAppLock()))
  await runApp(app, '/home')
  onAppShow(() => lock.onReturn())
  onAppHide(() => lock.onLeave())
})

afterAll(() => void vi.useRealTimers())

beforeEach(async () => {
  controls.reset()
  bus.emit('auth:success')
  useUserStore().setUnlocked(true)
  await go(reLaunch, '/home')
  resetNavigationLock('app')
  setBackgroundAuthEnabled(true)
  useUserStore().token = 'token'
  const state = useAppLockStore()
  state.setPicking(false)
  state.setPermissionPromptActive(false)
  state.clearSkipNextHideClearToken()
  useSafeVaultStore().setSafeBoxToken('vault')
  later()
})

/** Leaves and comes back, after `slept` ms that only the date counts; answers whether the app asked for a proof. */
async function trip(slept = 0): Promise<boolean> {
  controls.raise('hideApp')
  vi.setSystemTime(Date.now() + slept)
  controls.raise('showApp')
  await pause(50)
  return top() === AUTH
}

const openPicker = () => useAppLockStore().setPicking(true)
const unlock = () => void bus.emit('auth:success')
const HOUR = 3_600_000

const trips: [name: string, before: () => void, asks: boolean, vaultStaysOpen: boolean, slept?: number][] = [
  ['a plain trip', () => {}, true, true],
  ['with the lock switched off', () => setBackgroundAuthEnabled(false), false, false],
  ['announced by a page', () => bus.emit('resume-auth:suppress-once'), false, true],
  ['right after unlocking', unlock, false, true],
  ['after unlocking, with the date set back', () => (unlock(), later()), true, true, -HOUR],
  ['to a picker', openPicker, false, true],
  ['to a picker, for an hour', openPicker, true, true, HOUR],
  ['to a permission prompt', beginPrompt, false, true],
  ['to a permission prompt, for an hour', beginPrompt, true, true, HOUR],
]

test.each(trips)('%s', async (_, before, asks, vaultStaysOpen, slept) => {
  before()
  expect(await trip(slept)).toBe(asks)
  expect(getSafeBoxToken() !== '').toBe(vaultStaysOpen)
})

test('a prompt that ends hours later excuses no return', async () => {
  beginPrompt()
  controls.raise('hideApp')
  vi.setSystemTime(Date.now() + HOUR)
  endPrompt()
  controls.raise('showApp')
  await expect.poll(top).toBe(AUTH)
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

test('the lock comes although another navigation was under way, and although its own failed', async () => {
  guardedNavigateTo({ url: '/pages/search/index', scope: 'app' })
  controls.set('pages.navigateTo', { fails: 'navigateTo:fail' })
  expect(await trip()).toBe(false)
  controls.reset()
  later()
  await expect.poll(top, { timeout: 3000 }).toBe(AUTH)
})

test('a notification card does not hide that a proof is due', async () => {
  await go(navigateTo, `/${CARD}`)
  expect(await trip()).toBe(false)
  expect(lock.isLocked()).toBe(true)
  bus.emit('notification-closed')
  await go(navigateBack)
  await expect.poll(top).toBe(AUTH)
})

test('what was asked over the pages is taken away', async () => {
  const answer = showModal({ title: 'delete it?' })
  await trip()
  expect(await answer).toEqual({ confirm: false, cancel: true })
})

test('nothing opens over the lock, nor over the page that replaces a forgotten password', async () => {
  await trip()
  await go(navigateTo, `/${RESET}`)
  later()
  await trip()
  await go(navigateTo, '/pages/search/index')
  await go((options) => navigateBack({ ...options, delta: 2 }))
  expect(routes()).toEqual(['home', AUTH, RESET])
})

test('an authentication page that has served is no lock for the next return', async () => {
  await trip()
  useUserStore().setUnlocked(true)
  unlock()
  later()
  await trip()
  await expect.poll(() => lock.state.value).toBe('up')
  expect(routes()).toEqual(['home', AUTH])
  expect(useUserStore().isUnlocked).toBe(false)
})
