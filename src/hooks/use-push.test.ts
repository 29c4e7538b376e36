import '@/kit/stand-ins'
import { beforeAll, expect, test } from 'vitest'
import { defineComponent, h } from 'vue'
import { bus } from '@/kit/bus'
import { type Behaviour, controls } from '@/kit/controls'
import { pause } from '@/kit/pause'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { runPages, service } from '@/testing/pages'
import { ensurePermission } from './permission'
import { usePush } from './use-push'

const faults: [string, Behaviour][] = [
  ['Umeng-Push', { throws: 'no such class' }],
  ['Umeng-Push.initSdk', { throws: 'not ready' }],
  ['Umeng-Push.getDeviceToken', { answer: null }],
]

let push!: ReturnType<typeof usePush>

beforeAll(async () => {
  const host = defineComponent(() => {
    push = usePush()
    return () => h('p')
  })
  await runPages({ host }, ['host'])
  storage.set('varnel:privacy:consent', 'true')
})

test('a push service that failed can be started again, and the device is registered once per session', async () => {
  service.answers = { register: {} }
  useUserStore().setToken('token')
  for (const [name, behaviour] of faults) {
    controls.set(name, behaviour)
    expect(await push.init()).toBe(false)
    controls.reset()
  }
  expect(service.calls).toEqual([])
  expect([await push.init(), await push.init()]).toEqual([true, true])
  expect(service.calls).toEqual(['register'])
  useUserStore().logout()
  useUserStore().setToken('next')
  await expect.poll(() => service.calls).toEqual(['register', 'register'])
  await pause(50)
})

test('a registration is repeated for the next user if it ran during a sign-in, and after a failure at the next return', async () => {
  const signIn = (token: string) => useUserStore().setTokens(token, '', { clearLogoutGuard: true })
  let answerLate = (_answer?: object) => {}
  service.calls = []
  service.answers = { register: new Promise((resolve) => (answerLate = resolve)) }
  signIn('a')
  await expect.poll(() => service.calls).toEqual(['register'])
  signIn('b')
  service.answers = {}
  answerLate({})
  await expect.poll(() => service.calls).toEqual(['register', 'register'])
  await pause(50)

  service.answers = { register: {} }
  bus.emit('app:enter-foreground')
  await pause(50)
  bus.emit('app:enter-foreground')
  expect(service.calls).toEqual(['register', 'register', 'register'])
})

test('an iPhone asks for notifications before the app says that they are off', async () => {
  controls.set('system.device', { answer: { platform: 'ios' } })
  controls.set('permissions.push', { answer: 'granted' })
  expect(await ensurePermission('push')).toBe(true)
  controls.reset()
})
