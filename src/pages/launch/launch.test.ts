import { createPinia } from 'pinia'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { createApp, defineComponent, h } from 'vue'
import { runApp } from '@/kit/app'
import { controls } from '@/kit/controls'
import { defineRoutes, pageList, reLaunch } from '@/kit/pages'
import PageStack from '@/kit/pages/PageStack.vue'
import '@/kit/stand-ins'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import LaunchPage from './index.vue'

const elsewhere = { window: {}, load: async () => defineComponent(() => () => h('p')) }

beforeAll(async () => {
  defineRoutes({
    'pages/launch/index': { window: {}, load: async () => LaunchPage },
    'pages/login/phone': elsewhere,
    'pages/auth/index': elsewhere,
    'pages/home/index': elsewhere,
  })
  document.body.innerHTML = '<div id="app"></div>'
  const app = createApp(() => h(PageStack))
  app.use(createPinia())
  await runApp(app, '/pages/home/index')
})

beforeEach(() => {
  storage.keys().forEach(storage.remove)
  useUserStore().logout()
  controls.reset()
  controls.forget()
  controls.set('Tencent-Login.startLogin', { silent: true })
})

const ago = (ms: number) => String(Date.now() - ms)
const open = () => new Promise<void>((complete) => reLaunch({ url: '/pages/launch/index', complete }))
const tap = (text: string) =>
  [...document.querySelectorAll('button')].find((button) => button.textContent?.trim() === text)?.click()
const hasCarrierPage = () =>
  controls.records('call').some(({ name }) => name === 'Tencent-Login.startLogin') && 'carrier'
const place = () => {
  const { route, query } = pageList().at(-1)!
  return hasCarrierPage() || [route, query.from].filter(Boolean).join(' from ')
}

const PHONE = 'pages/login/phone'
const LOCK = 'pages/auth/index from launch'
const HOME = 'pages/home/index'
const consent = { 'varnel:privacy:consent': 'true' }
const guard = () => ({ 'varnel:logout:restart_guard_at': ago(1000) })
const routed = (ms: number) => ({ 'varnel:startup:routing_at': ago(ms) })
const unlocked = { 'varnel:settings:background_auth_enabled': 'false' }
const ready = undefined
const refused = { answer: { success: false, message: 'no SIM' } }
const late = { delay: 2300 }

// prettier-ignore
const cases = [
  // who                   what is stored          pre-login  taps           leads to
  ['a newcomer',             {},                     ready,   '同意并继续', 'carrier'],
  ['a newcomer without SIM', {},                     refused, '同意并继续', PHONE],
  ['a newcomer, slow net',   {},                     late,    '同意并继续', PHONE],
  ['a known phone',          consent,                ready,   '进入Mivra',  'carrier'],
  ['an impatient one',       consent,                late,    '进入Mivra',  PHONE],
  ['a user',                 { token: 'x' },         ready,   '',           LOCK],
  ['a user without lock',    { token: 'x', ...unlocked }, ready, '',        HOME],
  ['a user, App gave up',    { token: 'x', ...routed(2900) }, ready, '',    LOCK],
  ['a user just signed out', { token: 'x', ...consent, ...guard() }, refused, '进入Mivra', PHONE],
] as const

test.each(cases)(
  '%s',
  async (_, { token = '', ...stored }: Record<string, string>, preLogin, button, destination) => {
    for (const [key, value] of Object.entries(stored)) storage.set(key, value)
    useUserStore().setToken(token)
    if (preLogin) controls.set('Tencent-Login.preLogin', preLogin)
    await open()
    if (button) {
      await expect.poll(() => document.querySelector('[role=dialog], .actions')).toBeTruthy()
      tap(button)
    }
    await expect.poll(place, { timeout: 4000 }).toBe(destination)
  },
)

test('a launch page that was replaced leads nowhere any more', async () => {
  controls.set('Tencent-Login.preLogin', { delay: 100 })
  await open()
  tap('同意并继续')
  await new Promise<void>((complete) => reLaunch({ url: '/pages/home/index', complete }))
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(place()).toBe(HOME)
})
