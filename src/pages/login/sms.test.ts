import { beforeAll, beforeEach, expect, test } from 'vitest'
import { controls } from '@/kit/controls'
import { navigateBack, navigateTo } from '@/kit/pages'
import { pause } from '@/kit/pause'
import { useUserStore } from '@/store/modules/user'
import { currentRoute, open, runPages, service, tap, toasts, type } from '@/testing/pages'
import { isLogoutRestartGuardActive, markLogoutRestartGuard } from '@/utils/logout-state'
import { getConfig, setConfig } from '@/utils/request'
import CodePage from './code.vue'
import PhonePage from './phone.vue'

const PHONE = 'pages/login/phone'
const CODE = 'pages/login/code'
const LOCK = 'pages/auth/index'

beforeAll(() => runPages({ [PHONE]: PhonePage, [CODE]: CodePage }, [LOCK]))
beforeEach(() => {
  Object.assign(service, { answers: {}, delay: 0, calls: [] })
  useUserStore().logout()
  controls.forget()
})

test('two taps send one code and open one page', async () => {
  service.answers = { send: {} }
  service.delay = 50
  await open(`/${PHONE}`)
  await type('+86 138 0013 8000')
  tap('获取验证码')
  await expect.poll(() => document.querySelector('[role=dialog]')).toBeTruthy()
  tap('同意并登录')
  tap('获取验证码')
  await expect.poll(currentRoute).toBe(CODE)
  expect(service.calls).toEqual(['send'])
  expect(toasts()).toEqual(['验证码已发送'])
})

test('a full code is sent once, and again only after it was changed', async () => {
  await open(`/${CODE}?phone=13800138000`)
  for (const entry of ['12', '1234', '1234', '123']) await type(entry)
  expect(service.calls).toEqual(['login'])
  service.answers = { login: { access_token: 'token', user: { id: 7 } }, profile: {} }
  markLogoutRestartGuard()
  await type('1234')
  await expect.poll(currentRoute).toBe(LOCK)
  expect([useUserStore().userInfo?.id, isLogoutRestartGuardActive()]).toEqual(['7', false])
  await expect.poll(() => service.calls).toEqual(['login', 'login', 'profile'])
})

test.each([
  [0, 'request:fail timeout'],
  [500, '验证码已失效，请重新获取'],
])('after the error %i "%s" a new code can be sent at once', async (code, message) => {
  await open(`/${CODE}?phone=13800138000`)
  const config = getConfig()
  setConfig({ ...config, mockAdapter: async () => ({ code, message }) })
  await type('1234')
  setConfig(config)
  await expect.poll(() => (tap('重新获取验证码'), service.calls)).toEqual(['send'])
})

test('a long press on any box reaches the field, which offers paste', async () => {
  await open(`/${CODE}?phone=13800138000`)
  const elementsAtBoxes = () =>
    [...document.querySelectorAll('.box')].map((box) => {
      const { x, y } = box.getBoundingClientRect()
      return document.elementFromPoint(x + 5, y + 5)?.tagName
    })
  await expect.poll(elementsAtBoxes).toEqual(['INPUT', 'INPUT', 'INPUT', 'INPUT'])
})

test('going back during a sign-in cancels it', async () => {
  let answer = (_session: object) => {}
  service.answers = { login: new Promise((resolve) => (answer = resolve)) }
  await open(`/${LOCK}`)
  await new Promise<void>((complete) => navigateTo({ url: `/${CODE}?phone=13800138000`, complete }))
  await type('1234')
  await new Promise<void>((complete) => navigateBack({ complete }))
  answer({ access_token: 'token' })
  await pause(100)
  expect([currentRoute(), useUserStore().token, ...toasts()]).toEqual([LOCK, ''])
})
