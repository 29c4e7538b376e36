import '@/kit/stand-ins'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { beginPrompt, endPrompt } from '@/hooks/permission'
import { onAppHide, onAppShow } from '@/kit/app'
import { bus } from '@/kit/bus'
import { type Behaviour, controls } from '@/kit/controls'
import { showLoading, showModal } from '@/kit/dialogs'
import { previewImage } from '@/kit/media'
import { navigateBack, navigateTo, pageList, redirectTo, reLaunch } from '@/kit/pages'
import { pause } from '@/kit/pause'
import { storage } from '@/kit/storage'
import AuthPage from '@/pages/auth/index.vue'
import { useAppLockStore } from '@/store/modules/app-lock'
import { getSafeBoxToken, useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { runPages } from '@/testing/pages'
import { guardedNavigateTo, resetNavigationLock } from '@/utils/navigation'
import { setBackgroundAuthEnabled } from '@/utils/session/startup-password'
import { useAppLock } from './use-app-lock'

const AUTH = 'pages/auth/index'
const CARD = 'pages/common/notification'
const RESET = 'pages/user/settings/reset-password'
const SWITCH = 'varnel:settings:background_auth_enabled'
const LAUNCH = 'pages/launch/index'

const go = (navigate: (options: { url: string; complete: () => void }) => void, url = '') =>
  new Promise<void>((complete) => navigate({ url, complete }))
const routes = () => pageList().map(({ route }) => route)
const top = () => routes().at(-1)
/** Every window of grace is over. */
const later = () => vi.advanceTimersByTime(2000)

let lock: ReturnType<typeof useAppLock>

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  await runPages({ [AUTH]: AuthPage }, [
    'home',
    'pages/home/index',
    'pages/search/index',
    CARD,
    RESET,
    LAUNCH,
  ])
  lock = useAppLock()
  onAppShow(lock.onReturn)
  onAppHide(lock.onLeave)
})

afterAll(() => void vi.useRealTimers())

beforeEach(async () => {
  controls.reset()
  storage.keys().forEach(storage.remove)
  showFinger({ silent: true })
  bus.emit('auth:success')
  await go(reLaunch, '/home')
  resetNavigationLock('app')
  setBackgroundAuthEnabled(true)
  useUserStore().$patch({ token: 'token', userInfo: { id: 'owner' } })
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

/** How the phone's own prompt ends. */
const showFinger = (behaviour: Behaviour) => controls.set('biometric-auth.authenticate', behaviour)

const openPicker = () => useAppLockStore().setPicking(true)
const unlock = () => void bus.emit('auth:success')
const HOUR = 3_600_000

const trips: [name: string, before: () => void, asks: boolean, vaultStaysOpen: boolean, slept?: number][] = [
  ['a plain trip', () => {}, true, true],
  ['with the lock switched off', () => setBackgroundAuthEnabled(false), false, false],
  ['with its switch forgotten', () => storage.set(SWITCH, null as never), true, true],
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
  expect(lock.isLocked.value).toBe(true)
  await go(navigateBack)
  await expect.poll(top).toBe(AUTH)
})

test('what lies over the pages is taken away, and nothing is laid there while the app is locked', async () => {
  const answer = showModal({ title: 'delete it?' })
  showLoading({ title: 'deleting it', mask: true })
  await trip()
  expect(document.body.matches('.van-toast--unclickable')).toBe(false)
  expect(await answer).toEqual({ confirm: false, cancel: true })
  expect(await showModal({ title: 'delete it?' })).toEqual({ confirm: false, cancel: true })
  await previewImage({ urls: ['/static/splash.png'] })
  expect(document.querySelector('.van-image-preview')).toBeNull()
  showLoading({ title: 'changing it', mask: true })
  await pause(50)
  expect(getComputedStyle(document.querySelector('.page:last-child')!).pointerEvents).toBe('auto')
})

test('nothing opens over the lock, nor over the page that replaces a forgotten password', async () => {
  await trip()
  await go(navigateTo, `/${RESET}`)
  later()
  await trip()
  await go(navigateTo, '/pages/search/index')
  await go(redirectTo, '/pages/search/index')
  await go(reLaunch, '/home')
  expect(routes()).toEqual(['home', AUTH, RESET])
})

const answers: [ending: string, answer: Behaviour, opens: boolean][] = [
  ['a stranger’s finger', { answer: { success: false, code: 0 } }, false],
  ['a cancelled prompt', { answer: { success: false, cancelled: true } }, false],
  ['too many fingers', { answer: { success: false, code: 7 } }, false],
  ['an answer of nothing', { answer: null }, false],
  ['the owner’s finger', { answer: { success: true } }, true],
]

test.each(answers)('%s', async (_, answer, opens) => {
  showFinger(answer)
  await trip()
  await pause(50)
  expect(lock.isLocked.value).toBe(!opens)
  await expect.poll(top).toBe(opens ? 'home' : AUTH)
  // Locked out or refused, the owner tries again when he comes back.
  showFinger({ answer: { success: true } })
  later()
  await trip()
  await expect.poll(() => lock.isLocked.value).toBe(false)
})

test('a prompt that was given up opens nothing when it is answered at last', async () => {
  showFinger({ delay: 200, answer: { success: true } })
  await trip()
  vi.advanceTimersByTime(6000)
  document.querySelector<HTMLElement>('.auth')!.click()
  await pause(300)
  expect(lock.isLocked.value).toBe(true)
})

test('whoever finds a phone whose fingers fail can choose no new password', async () => {
  showFinger({ answer: { success: true } })
  await trip()
  await expect.poll(top).toBe('home')
  controls.set('biometrics.support', { answer: [] })
  later()
  await trip()
  await expect.poll(top).toBe(RESET)
})

test('one slow answer of the phone costs the owner no text message', async () => {
  storage.set('varnel:settings:biometric_proven:owner', 'true')
  const QUERY = 'biometric-auth.checkBiometricAvailability'
  controls.set(QUERY, { silent: true })
  await trip()
  controls.reset(QUERY)
  showFinger({ answer: { success: true } })
  await expect.poll(top, { timeout: 3000 }).toBe('home')
})

test('a proof that has led nowhere yet is used up by the next return', async () => {
  await go(reLaunch, `/${AUTH}`)
  controls.set('pages.reLaunch', { fails: 'reLaunch:fail' })
  showFinger({ answer: { success: true } })
  later()
  await trip()
  expect([lock.isLocked.value, top()]).toEqual([false, AUTH])
  controls.reset('pages.reLaunch')
  showFinger({ answer: { success: false } })
  later()
  await trip()
  expect([lock.isLocked.value, top()]).toEqual([true, AUTH])
  showFinger({ answer: { success: true } })
  later()
  await trip()
  await expect.poll(top).toBe('pages/home/index')
})

test('nobody chooses a password while it is unknown whose session it is', async () => {
  controls.set('biometrics.support', { answer: [] })
  useUserStore().userInfo = null
  await trip()
  await expect.poll(() => document.querySelector('[role=status]')?.textContent).toContain('轻触可重试')
  expect(document.querySelector('.sheet')).toBeNull()
})

test('a form of the private mode does not stay in place of the lock', async () => {
  controls.set('biometrics.support', { answer: [] })
  await go(navigateTo, `/${AUTH}?from=private_mode`)
  await trip()
  await expect.poll(() => pageList().map(({ query }) => query.from)).toEqual([undefined, 'resume'])
})

test('a session that ends behind the lock leaves none to the next one', async () => {
  await trip()
  useUserStore().logout()
  await pause(0)
  expect(lock.isLocked.value).toBe(true)
  await go(reLaunch, `/${LAUNCH}`)
  expect(lock.isLocked.value).toBe(false)
})
