import '@/kit/stand-ins'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { pageList } from '@/kit/pages'
import { pause } from '@/kit/pause'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { open, runPages, tap } from '@/testing/pages'
import { readLogoutMessage, storeLogoutMessage } from '@/utils/logout-state'
import LaunchPage from './index.vue'

const START = 'pages/launch/index'
const PHONE = 'pages/login/phone'
const HOME = 'pages/home/index'
const LOCK = 'pages/auth/index from launch'

beforeAll(() => runPages({ [START]: LaunchPage }, [HOME, PHONE, 'pages/auth/index']))

beforeEach(() => {
  storage.keys().forEach(storage.remove)
  useUserStore().logout()
  controls.reset()
  controls.forget()
  controls.set('Tencent-Login.startLogin', { silent: true })
})

afterEach(() => void vi.useRealTimers())

/**
 * The carrier's page isn't in the page list, so a recorded login call stands for it. It outranks
 * the real route until the records are forgotten.
 */
const hasCarrierPage = () =>
  controls.records('call').some(({ name }) => name === 'Tencent-Login.startLogin') && 'carrier'
const currentRoute = () => {
  const { route, query } = pageList().at(-1)!
  // Adds the origin if there is one, as in 'pages/auth/index from launch'.
  return hasCarrierPage() || [route, query.from].filter(Boolean).join(' from ')
}

const consent = { 'varnel:privacy:consent': 'true' }
/** Numbers are times, in ms ago. */
const guarded = { 'varnel:logout:restart_guard_at': 1000 }
/**
 * Leaves 3000 - 2700 = 300 ms of the routing time, which is above the minimum wait of 200. The
 * page waits that long and then opens the next one itself.
 */
const routed = { 'varnel:startup:routing_at': 2700 }
const noLock = { 'varnel:settings:background_auth_enabled': 'false' }
const ready = undefined
const refused = { answer: { success: false, message: 'no SIM' } }
/**
 * Longer than the 2000 ms that the launch page grants the pre-login, so one-tap sign-in counts as
 * not ready.
 */
const late = { delay: 2300 }
const wordless = { answer: undefined }

// prettier-ignore
const cases = [
  // who                      stored values                         pre-login  tap            opens
  ['a newcomer',              {},                                    ready,    '同意并继续',  'carrier'],
  ['a newcomer without SIM',  {},                                    refused,  '同意并继续',  PHONE],
  ['a newcomer, slow net',    {},                                    late,     '同意并继续',  PHONE],
  ['a newcomer, odd carrier', {},                                    wordless, '同意并继续',  PHONE],
  ['a known phone',           consent,                               ready,    '进入Mivra',   'carrier'],
  ['an impatient user',        consent,                               late,     '进入Mivra',   PHONE],
  ['a user',                  { token: 'x' },                        ready,    '',            LOCK],
  ['a user without lock',     { token: 'x', ...noLock },             ready,    '',            HOME],
  ['a user, failed routing',  { token: 'x', ...routed },             ready,    '',            LOCK],
  ['a user just signed out',  { token: 'x', ...consent, ...guarded }, refused, '进入Mivra',   PHONE],
] as const

// Ages become timestamps here, just before the page opens, so the time spent on earlier cases
// doesn't add to them. Rows without a button have a session that leads on without a tap; the user
// just signed out has a token too, but the restart guard makes the page drop it.
test.each(cases)('%s', async (_, given: Record<string, string | number>, preLogin, button, destination) => {
  const { token = '', ...stored } = given
  for (const [key, value] of Object.entries(stored)) {
    const text = typeof value === 'number' ? String(Date.now() - value) : value
    controls.raise('store', { key, value: text })
  }
  useUserStore().setToken(String(token))
  if (preLogin) controls.set('Tencent-Login.preLogin', preLogin)
  await open(`/${START}`)
  await expect.poll(() => document.body.textContent).toContain(button)
  tap(button)
  await expect.poll(currentRoute).toBe(destination)
})

test('if the page of the carrier never opens, the next tap leads on', async () => {
  await open(`/${START}`)
  tap('同意并继续')
  await expect.poll(currentRoute).toBe('carrier')
  controls.forget()
  // Taps again at each poll, since the button has no effect until the page is back in 'ready'.
  // One-tap sign-in was used up by the first attempt, so the next accepted tap opens the phone
  // page.
  const tapAgain = () => (tap('进入Mivra'), currentRoute())
  await expect.poll(tapAgain).toBe(PHONE)
})

test('a message is kept until somebody can read it', async () => {
  // With routing begun just now, the page stays in 'waiting', where a message doesn't count as
  // readable.
  controls.raise('store', { key: 'varnel:startup:routing_at', value: String(Date.now()) })
  useUserStore().setToken('x')
  await open(`/${START}`)
  storeLogoutMessage('登录已失效')
  bus.emit('varnel:logout:message', '登录已失效')
  await open(`/${HOME}`)
  expect(readLogoutMessage()).toBe('登录已失效')
  useUserStore().logout()
  // In a hidden app the message is on the page, but its timer doesn't run.
  controls.raise('hideApp')
  await open(`/${START}`)
  await expect.poll(() => document.body.textContent).toContain('登录已失效')
  // The message timer only starts with showApp below, so it runs on the fake clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await vi.advanceTimersByTimeAsync(2500)
  expect(readLogoutMessage()).toBe('登录已失效')
  controls.raise('showApp')
  // 2300 ms in view is short of the 2400 needed; the 200 after it pass the limit.
  await vi.advanceTimersByTimeAsync(2300)
  expect(readLogoutMessage()).toBe('登录已失效')
  await vi.advanceTimersByTimeAsync(200)
  expect(readLogoutMessage()).toBe('')
})

test('a replaced launch page opens nothing', async () => {
  controls.set('Tencent-Login.preLogin', { delay: 100 })
  await open(`/${START}`)
  tap('同意并继续')
  await open(`/${HOME}`)
  // Long enough for the pre-login answer to arrive, after 100 ms, at a page that is closed
  // already.
  await pause(200)
  expect(currentRoute()).toBe(HOME)
})
