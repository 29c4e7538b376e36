import type { CarrierLoginPlugin, CarrierStep } from '@contract/shell'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { controls } from '@/kit/controls'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { currentRoute, open, runPages, service, toasts } from '@/testing/pages'
import { useOneClick } from './hooks/useOneClick'

/** A carrier whose answers each test sets. */
let answer: (...steps: Parameters<CarrierLoginPlugin['startLogin']>) => void
const carrier: CarrierLoginPlugin = {
  init: (_, done) => done({ success: true }),
  preLogin: (done) => done({ success: true, carrier: 'CU' }),
  startLogin: (...steps) => answer(...steps),
  oneTapLogin: () => {},
}

let signIn: (force: boolean) => Promise<void>
const host = defineComponent(() => {
  signIn = useOneClick().onOneClickLogin
  return () => h('p')
})

const PHONE = 'pages/login/phone'
const LOCK = 'pages/auth/index'

beforeAll(() => {
  window.mivraShell = { plugins: { 'Tencent-Login': carrier } }
  return runPages({ host }, [PHONE, LOCK])
})

beforeEach(async () => {
  storage.set('varnel:privacy:consent', 'true')
  useUserStore().logout()
  await open('/host')
  controls.forget()
})

const UNSUPPORTED = '当前网络不支持一键登录'
const FORTY = '当前号码暂未开通认证服务'.repeat(4).slice(0, 40)
const unstable = JSON.stringify({ innerCode: 1008, innerDesc: 'timeout' })
const signedIn = { quick_login: { access_token: 'token' }, profile: { profile: {} } }
const proven = { code: 1000, result: { token: 'once' } }

// prettier-ignore
const cases: [string, 'page' | 'login' | 'other', CarrierStep, typeof service.answers, string[], string][] = [
  // refused by            callback  its answer                            services  toasts                            ends at
  ['the network',          'page',   { code: 1, result: unstable },        {},       [UNSUPPORTED],                    PHONE],
  ['the carrier',          'page',   { code: 1, result: FORTY },           {},       [FORTY],                          PHONE],
  ['a long message',       'page',    { code: 1, result: `${FORTY}。` },    {},       [UNSUPPORTED],                    PHONE],
  ['an error code alone',  'login',  { code: 7 },                          {},       [UNSUPPORTED],                    PHONE],
  ['the user',             'login',  { code: 1011 },                       {},       [],                               PHONE],
  ['the choice of SMS',    'other',  { code: 9001 },                       {},       [],                               PHONE],
  ['the service',          'login',  proven,                               {},       [],                               'host'],
  ['an empty answer',      'login',  proven, { quick_login: {} },                    ['登录失败，请重试'],             'host'],
  ['a missing profile',    'login',  proven, { ...signedIn, profile: undefined },    ['登录成功', '登录异常，请重试'], 'host'],
  ['nobody',               'login',  proven, signedIn,                               ['登录成功'],                     LOCK],
]

test.each(cases)('one-tap sign-in refused by %s', async (_, callback, step, services, messages, end) => {
  service.answers = services
  answer = (page, login, other) => {
    if (callback !== 'page') page({ code: 1000 })
    ;({ page, login, other })[callback](step)
    login({ code: 1011 })
  }
  await signIn(true)
  await expect.poll(currentRoute).toBe(end)
  expect(toasts()).toEqual(messages)
})

test('two taps sign in once, and a carrier page that never opens leads to the phone page', async () => {
  answer = () => {}
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const taps = Promise.all([signIn(true), signIn(true)])
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  await taps
  await expect.poll(currentRoute).toBe(PHONE)
  expect(toasts()).toEqual([UNSUPPORTED])
  expect(controls.records('call').filter(({ name }) => name === 'Tencent-Login.startLogin')).toHaveLength(1)
})

test('an answer after its page was closed changes nothing', async () => {
  let late = () => {}
  answer = (_, login) => (late = () => login({ code: 1011 }))
  const done = signIn(true)
  await expect
    .poll(() => controls.records('call').some(({ name }) => name === 'Tencent-Login.startLogin'))
    .toBe(true)
  await open(`/${LOCK}`)
  late()
  await done
  expect([currentRoute(), ...toasts()]).toEqual([LOCK])
})
