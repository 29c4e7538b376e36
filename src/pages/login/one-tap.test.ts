import { createPinia } from 'pinia'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { createApp, defineComponent, h } from 'vue'
import { runApp } from '@/kit/app'
import { controls } from '@/kit/controls'
import { defineRoutes, pageList, reLaunch } from '@/kit/pages'
import PageStack from '@/kit/pages/PageStack.vue'
import type { CarrierLoginPlugin, CarrierStep } from '@/kit/stand-ins/carrier-login'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { setConfig } from '@/utils/request'
import { useOneClick } from './hooks/useOneClick'

/** A carrier that answers as the case tells. */
let answer: (...steps: Parameters<CarrierLoginPlugin['startLogin']>) => void
const carrier: CarrierLoginPlugin = {
  init: (_, done) => done({ success: true }),
  preLogin: (done) => done({ success: true, carrier: 'CU' }),
  startLogin: (...steps) => answer(...steps),
  oneTapLogin: () => {},
}

let answers: Record<string, unknown>
let signIn: (force: boolean) => Promise<void>
const page = (more = () => {}) => ({
  window: {},
  load: async () => defineComponent(() => (more(), () => h('p'))),
})

beforeAll(async () => {
  window.mivraShell = { plugins: { 'Tencent-Login': carrier } }
  setConfig({
    baseUrl: '',
    useMock: true,
    mockAdapter: (url) => {
      const data = answers[url.split('/').pop()!]
      return data ? { code: 200, data } : { code: 500, message: '服务异常' }
    },
    getToken: () => useUserStore().token,
    getSession: () => 0,
    onUnauthorized: () => {},
  })
  defineRoutes({
    host: page(() => (signIn = useOneClick().onOneClickLogin)),
    'pages/login/phone': page(),
    'pages/auth/index': page(),
  })
  document.body.innerHTML = '<div id="app"></div>'
  await runApp(createApp(() => h(PageStack)).use(createPinia()), '/pages/login/phone')
})

beforeEach(async () => {
  storage.set('varnel:privacy:consent', 'true')
  useUserStore().logout()
  await new Promise<void>((complete) => reLaunch({ url: '/host', complete }))
  controls.forget()
})

const toasts = () => controls.records('toast').map(({ name }) => name.replace(/\s/g, ''))

const PHONE = 'pages/login/phone'
const LOCK = 'pages/auth/index'
const UNSUPPORTED = '当前网络不支持一键登录'
const FORTY = '当前号码暂未开通认证服务'.repeat(4).slice(0, 40)
const unstable = JSON.stringify({ innerCode: 1008, innerDesc: 'timeout' })
const signedIn = { quick_login: { access_token: 'token' }, profile: { profile: {} } }
const proven = { code: 1000, result: { token: 'once' } }

// prettier-ignore
const cases: [string, 'page' | 'login' | 'other', CarrierStep, object, string[], string][] = [
  // refused by            callback  its answer                            services  toasts                            ends at
  ['the network',          'page',   { code: 1, result: unstable },        {},       [UNSUPPORTED],                    PHONE],
  ['the carrier',          'page',   { code: 1, result: FORTY },           {},       [FORTY],                          PHONE],
  ['a talkative carrier',  'page',   { code: 1, result: `${FORTY}。` },    {},       [UNSUPPORTED],                    PHONE],
  ['nobody said why',      'login',  { code: 7 },                          {},       [UNSUPPORTED],                    PHONE],
  ['the person',           'login',  { code: 1011 },                       {},       [],                               PHONE],
  ['a wish for SMS',       'other',  { code: 9001 },                       {},       [],                               PHONE],
  ['the service',          'login',  proven,                               {},       [],                               'host'],
  ['an empty answer',      'login',  proven, { quick_login: {} },                    ['登录失败，请重试'],             'host'],
  ['a missing profile',    'login',  proven, { ...signedIn, profile: undefined },    ['登录成功', '登录异常，请重试'], 'host'],
  ['nobody',               'login',  proven, signedIn,                               ['登录成功'],                     LOCK],
]

test.each(cases)('one-tap sign-in refused by %s', async (_, callback, step, services, told, end) => {
  answers = services as typeof answers
  answer = (page, login, other) => {
    if (callback !== 'page') page({ code: 1000 })
    ;({ page, login, other })[callback](step)
    login({ code: 1011 })
  }
  await signIn(true)
  await expect.poll(() => pageList().at(-1)?.route).toBe(end)
  expect(toasts()).toEqual(told)
})

test('an answer that comes after its page has gone changes nothing', async () => {
  let late = () => {}
  answer = (_, login) => (late = () => login({ code: 1011 }))
  const done = signIn(true)
  await expect
    .poll(() => controls.records('call').some(({ name }) => name === 'Tencent-Login.startLogin'))
    .toBe(true)
  await new Promise<void>((complete) => reLaunch({ url: `/${LOCK}`, complete }))
  late()
  await done
  expect([pageList().at(-1)?.route, ...toasts()]).toEqual([LOCK])
})
