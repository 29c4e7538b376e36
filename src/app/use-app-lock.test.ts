import '@/kit/stand-ins'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ensurePermission, openPermissionSettings } from '@/hooks/permission'
import { onAppHide, onAppShow } from '@/kit/app'
import { bus } from '@/kit/bus'
import { type Behaviour, controls } from '@/kit/controls'
import { showLoading, showModal } from '@/kit/dialogs'
import { previewImage } from '@/kit/media'
import { navigateBack, navigateTo, pageList, redirectTo, reLaunch } from '@/kit/pages'
import { topPage } from '@/kit/pages/stack'
import { pause } from '@/kit/pause'
import { permissions } from '@/kit/permissions'
import { storage } from '@/kit/storage'
import AuthPage from '@/pages/auth/index.vue'
import SettingsPage from '@/pages/user/settings/password.vue'
import { useAppLockStore } from '@/store/modules/app-lock'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useUserStore } from '@/store/modules/user'
import { runPages, type } from '@/testing/pages'
import { guardedNavigateTo, resetNavigationLock } from '@/utils/navigation'
import {
  getStartupAuthMethod,
  isBackgroundAuthEnabled,
  setBackgroundAuthEnabled,
  setStartupAuthMethod,
  setStartupPassword,
} from '@/utils/session/startup-password'
import { useAppLock } from './use-app-lock'

const AUTH = 'pages/auth/index'
const CARD = 'pages/common/notification'
const RESET = 'pages/user/settings/reset-password'
const SETTINGS = 'pages/user/settings/password'
const SWITCH = 'varnel:settings:background_auth_enabled'
const LAUNCH = 'pages/launch/index'

const go = (navigate: (options: { url: string; complete: () => void }) => void, url = '') =>
  new Promise<void>((complete) => navigate({ url, complete }))
const routes = () => pageList().map(({ route }) => route)
const top = () => routes().at(-1)
/** Lets all time limits expire. */
const expireTimeLimits = () => vi.advanceTimersByTime(2000)

let lock: ReturnType<typeof useAppLock>

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  await runPages({ [AUTH]: AuthPage, [SETTINGS]: SettingsPage }, [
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
  setBiometricResult({ silent: true })
  bus.emit('auth:success')
  await go(reLaunch, '/home')
  resetNavigationLock('app')
  setBackgroundAuthEnabled(true)
  useUserStore().$patch({ token: 'token', userInfo: { id: 'owner' } })
  useSafeVaultStore().setSafeBoxToken('vault')
  expireTimeLimits()
})

/** Leaves the app and returns. `slept` ms pass only on the date's clock. */
async function leaveAndReturn(slept = 0): Promise<void> {
  controls.raise('hideApp')
  vi.setSystemTime(Date.now() + slept)
  controls.raise('showApp')
  await pause(50)
}

/** A busy machine may take longer to open the lock page than `leaveAndReturn` waits. */
const expectLockPage = (isOpen: boolean) => expect.poll(() => top() === AUTH).toBe(isOpen)

/** Sets the result of the phone's biometric prompt. */
const setBiometricResult = (behaviour: Behaviour) => controls.set('biometric-auth.authenticate', behaviour)

const openPicker = () => useAppLockStore().beginTrip()
const openPickerWithoutLock = () => (setBackgroundAuthEnabled(false), openPicker())
const unlock = () => void bus.emit('auth:success')
function leaveBeforePicker() {
  unlock()
  controls.raise('hideApp')
  openPicker()
}
const HOUR = 3_600_000

/** The system's dialog opens, and closes after the return. */
async function askForCamera() {
  controls.set('permissions.camera', { answer: 'granted', delay: 30 })
  void permissions.request(['android.permission.CAMERA'])
  await pause(0)
}

/** The app's own dialog stands after the system has refused. */
async function refusePermission() {
  controls.set('permissions.request', { answer: { refused: ['POST_NOTIFICATIONS'], blocked: [] } })
  controls.set('permissions.check', { answer: false })
  controls.set('system.notificationsAllowed', { answer: false })
  void ensurePermission('push')
  await pause(50)
  expireTimeLimits()
}

const trips: [name: string, before: () => unknown, asks: boolean, vaultStaysOpen: boolean, slept?: number][] =
  [
    ['a return', () => {}, true, true],
    ['with the lock switched off', () => setBackgroundAuthEnabled(false), false, false],
    ['with an unreadable lock setting', () => storage.set(SWITCH, null as never), true, true],
    ['right after unlocking', unlock, false, true],
    ['after unlocking, with the date set back', () => (unlock(), expireTimeLimits()), true, true, -HOUR],
    ['to a picker', openPicker, false, true],
    ['to a picker, for an hour', openPicker, true, true, HOUR],
    ['to a picker, for an hour, with the lock switched off', openPickerWithoutLock, false, false, HOUR],
    ['to a permission dialog', askForCamera, false, true],
    ['to a permission dialog, for an hour', askForCamera, true, true, HOUR],
    ['to the settings', () => openPermissionSettings(() => {}), false, true],
    [
      'to the settings right after unlocking',
      () => (unlock(), openPermissionSettings(() => {})),
      false,
      true,
    ],
    ['for good right after unlocking, before the picker opens', leaveBeforePicker, true, true, 30_000],
    ['to settings that do not open', () => openPermissionSettings(() => false), true, true],
    ['while a dialog of the app asks for a permission', refusePermission, true, true],
  ]

test.each(trips)('%s', async (_, before, asks, vaultStaysOpen, slept) => {
  await before()
  await leaveAndReturn(slept)
  await expectLockPage(asks)
  expect(useSafeVaultStore().safeBoxToken !== '').toBe(vaultStaysOpen)
  // No exception is left for the next return.
  await leaveAndReturn()
  await expectLockPage(isBackgroundAuthEnabled())
})

test('the return from a permission dialog is not the one from the picker that asks', async () => {
  openPicker()
  await askForCamera()
  for (const asks of [false, false, true]) {
    await leaveAndReturn()
    await expectLockPage(asks)
  }
})

test.each([
  ['after hours', HOUR, 0],
  ['long before the return', 0, 30_000],
])('a picker that answers %s does not unlock it', async (_, before, after) => {
  const picker = openPicker()
  controls.raise('hideApp')
  vi.setSystemTime(Date.now() + before)
  useAppLockStore().endTrip(picker)
  vi.setSystemTime(Date.now() + after)
  controls.raise('showApp')
  await expect.poll(top).toBe(AUTH)
})

test('a cancelled prompt of the private mode does not lock the app that it has hidden', async () => {
  setBiometricResult({ delay: 1000, answer: { success: false, cancelled: true } })
  await go(navigateTo, `/${AUTH}?from=private_mode`)
  expireTimeLimits()
  controls.raise('hideApp')
  await pause(1000)
  controls.raise('showApp')
  await expect.poll(routes).toEqual(['home'])
  expect(lock.isLocked.value).toBe(false)
})

test('after a lockout on an iPhone, back closes the proof of the private mode, but not the lock', async () => {
  controls.set('system.platform', { answer: 'ios' })
  setBiometricResult({ answer: { success: false, code: -8 } })
  await go(navigateTo, `/${AUTH}?from=private_mode`)
  await expect.poll(() => document.querySelector('[role=status]')?.textContent).toContain('尝试次数过多')
  controls.raise('pressBack')
  await expect.poll(routes).toEqual(['home'])
  await leaveAndReturn()
  await expectLockPage(true)
  controls.raise('pressBack')
  await pause(50)
  expect(top()).toBe(AUTH)
  // A swipe would show the page below while the finger moves.
  expect(topPage()!.popGesture.value).toBe('none')
})

test('a picker keeps the vault open only until the return', async () => {
  setBackgroundAuthEnabled(false)
  openPicker()
  await leaveAndReturn()
  expect(useSafeVaultStore().safeBoxToken).toBe('vault')
  expireTimeLimits()
  await leaveAndReturn()
  expect(useSafeVaultStore().safeBoxToken).toBe('')
})

test('the lock opens even if another navigation is running or its own navigation fails', async () => {
  guardedNavigateTo({ url: '/pages/search/index', scope: 'app' })
  controls.set('pages.navigateTo', { fails: 'navigateTo:fail' })
  await leaveAndReturn()
  await expectLockPage(false)
  controls.reset()
  expireTimeLimits()
  await expect.poll(top).toBe(AUTH)
})

test('a notification card does not unlock the app', async () => {
  await go(navigateTo, `/${CARD}`)
  await leaveAndReturn()
  await expectLockPage(false)
  expect(lock.isLocked.value).toBe(true)
  await go(navigateBack)
  await expect.poll(top).toBe(AUTH)
})

test('locking closes everything above the pages, and nothing opens there while the app is locked', async () => {
  const answer = showModal({ title: 'delete it?' })
  showLoading({ title: 'deleting it', mask: true })
  await leaveAndReturn()
  expect(document.body.matches('.van-toast--unclickable')).toBe(false)
  expect(await answer).toEqual({ confirm: false, cancel: true })
  expect(await showModal({ title: 'delete it?' })).toEqual({ confirm: false, cancel: true })
  await previewImage({ urls: ['/static/splash.png'] })
  expect(document.querySelector('.van-image-preview')).toBeNull()
  showLoading({ title: 'changing it', mask: true })
  await pause(50)
  expect(getComputedStyle(document.querySelector('.page:last-child')!).pointerEvents).toBe('auto')
})

test('no page opens above the lock or above the page for a forgotten password', async () => {
  await leaveAndReturn()
  await expectLockPage(true)
  await go(navigateTo, `/${RESET}`)
  expireTimeLimits()
  await leaveAndReturn()
  await go(navigateTo, '/pages/search/index')
  await go(redirectTo, '/pages/search/index')
  await go(reLaunch, '/home')
  expect(routes()).toEqual(['home', AUTH, RESET])
})

const answers: [name: string, answer: Behaviour, unlocks: boolean][] = [
  ['a wrong finger', { answer: { success: false, code: 0 } }, false],
  ['a cancelled prompt', { answer: { success: false, cancelled: true } }, false],
  ['too many attempts', { answer: { success: false, code: 7 } }, false],
  ['an empty answer', { answer: null }, false],
  ['no answer', { silent: true }, false],
  ['the right finger', { answer: { success: true } }, true],
]

test.each(answers)('%s', async (_, answer, unlocks) => {
  setBiometricResult(answer)
  await leaveAndReturn()
  await pause(50)
  expect(lock.isLocked.value).toBe(!unlocks)
  await expect.poll(top).toBe(unlocks ? 'home' : AUTH)
  // After any failure the user can try again at the next return.
  setBiometricResult({ answer: { success: true } })
  expireTimeLimits()
  await leaveAndReturn()
  await expect.poll(() => lock.isLocked.value).toBe(false)
})

test('a late answer to a cancelled prompt does not unlock the app', async () => {
  setBiometricResult({ delay: 200, answer: { success: true } })
  await leaveAndReturn()
  await expectLockPage(true)
  vi.advanceTimersByTime(6000)
  document.querySelector<HTMLElement>('.auth')!.click()
  await pause(300)
  expect(lock.isLocked.value).toBe(true)
})

test.each([7, 99])('if biometrics refuse the user with code %i, the password unlocks', async (code) => {
  await setStartupPassword('135790', 'owner')
  setBiometricResult({ answer: { success: false, code } })
  await leaveAndReturn()
  await expect.poll(() => document.querySelector('.sheet')?.textContent).toContain('输入启动密码')
  await type('135790')
  await expect.poll(top).toBe('home')
})

test('the method "password" is stored only with a password', async () => {
  await go(navigateTo, `/${SETTINGS}`)
  const choosePassword = async () => {
    document.querySelectorAll<HTMLElement>('[role=radio]')[1]!.click()
    await expect.poll(() => document.querySelector('.sheet')).not.toBeNull()
  }
  await choosePassword()
  await pause(300)
  controls.raise('pressBack')
  await expect
    .poll(() => document.querySelector('[role=radio][aria-checked=true]')?.textContent)
    .toContain('生物认证')
  await choosePassword()
  expect(getStartupAuthMethod()).toBe('biometric')
  await type('135790')
  await type('135790')
  await expect.poll(getStartupAuthMethod).toBe('password')
})

test.each(['biometric', 'password'] as const)(
  'after a first unlock the lock with "%s" offers no new password',
  async (method) => {
    setBiometricResult({ answer: { success: true } })
    await leaveAndReturn()
    await expect.poll(() => lock.isLocked.value).toBe(false)
    await expect.poll(top).toBe('home')
    setStartupAuthMethod(method)
    controls.set('biometrics.support', { answer: [] })
    expireTimeLimits()
    await leaveAndReturn()
    await expect.poll(top).toBe(RESET)
  },
)

test('one missing answer of the phone does not lead to an SMS code', async () => {
  storage.set('varnel:settings:biometric_proven:owner', 'true')
  const QUERY = 'biometric-auth.checkBiometricAvailability'
  controls.set(QUERY, { silent: true })
  await leaveAndReturn()
  controls.reset(QUERY)
  setBiometricResult({ answer: { success: true } })
  await expect.poll(top).toBe('home')
})

test('an unlock below a notification card does not close the card', async () => {
  setBiometricResult({ delay: 100, answer: { success: true } })
  await leaveAndReturn()
  await go(navigateTo, `/${CARD}`)
  await expect.poll(() => lock.isLocked.value).toBe(false)
  await pause(500)
  expect(top()).toBe(CARD)
  await go(navigateBack)
  await expect.poll(top).toBe('home')
})

test('an unlock whose navigation failed is not valid for the next return', async () => {
  await go(reLaunch, `/${AUTH}`)
  controls.set('pages.reLaunch', { fails: 'reLaunch:fail' })
  setBiometricResult({ answer: { success: true } })
  expireTimeLimits()
  await leaveAndReturn()
  expect([lock.isLocked.value, top()]).toEqual([false, AUTH])
  controls.reset('pages.reLaunch')
  setBiometricResult({ answer: { success: false } })
  expireTimeLimits()
  await leaveAndReturn()
  expect([lock.isLocked.value, top()]).toEqual([true, AUTH])
  setBiometricResult({ answer: { success: true } })
  expireTimeLimits()
  await leaveAndReturn()
  await expect.poll(top).toBe('pages/home/index')
})

test('no password can be set while the user is unknown', async () => {
  controls.set('biometrics.support', { answer: [] })
  useUserStore().userInfo = null
  await leaveAndReturn()
  await expect.poll(() => document.querySelector('[role=status]')?.textContent).toContain('轻触可重试')
  expect(document.querySelector('.sheet')).toBeNull()
})

test('the private mode page does not replace the lock', async () => {
  controls.set('biometrics.support', { answer: [] })
  await go(navigateTo, `/${AUTH}?from=private_mode`)
  await leaveAndReturn()
  await expect.poll(() => pageList().map(({ query }) => query.from)).toEqual([undefined, 'resume'])
})

test('a session that ends while locked does not lock the next one', async () => {
  await leaveAndReturn()
  await expectLockPage(true)
  useUserStore().logout()
  await pause(0)
  expect(lock.isLocked.value).toBe(true)
  await go(reLaunch, `/${LAUNCH}`)
  expect(lock.isLocked.value).toBe(false)
})

test('two permission dialogs at once excuse nothing after their answers', async () => {
  controls.set('permissions.camera', { answer: 'granted', delay: 30 })
  controls.set('permissions.location', { answer: 'granted', delay: 60 })
  const names = ['android.permission.CAMERA', 'android.permission.ACCESS_FINE_LOCATION']
  await Promise.all(names.map((name) => permissions.request([name])))
  expect(lock.isLocked.value).toBe(false)
  await leaveAndReturn(60_000)
  await expectLockPage(true)
})

test('a picker is excused although the return from the permission dialog is reported after its opening', async () => {
  await askForCamera()
  controls.raise('hideApp')
  await pause(60)
  openPicker()
  controls.raise('showApp')
  await pause(20)
  await leaveAndReturn(10_000)
  await expectLockPage(false)
})
