import '@/kit/stand-ins'
import { expect, test } from 'vitest'
import { defineComponent, h } from 'vue'
import { type Behaviour, controls } from '@/kit/controls'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { runPages, service } from '@/testing/pages'
import { usePush } from './use-push'

const faults: [string, Behaviour][] = [
  ['Umeng-Push', { throws: 'no such class' }],
  ['Umeng-Push.initSdk', { throws: 'not ready' }],
  ['Umeng-Push.getDeviceToken', { answer: null }],
]

test('a push service that failed can be started again, and the device is registered once per session', async () => {
  let push!: ReturnType<typeof usePush>
  const host = defineComponent(() => {
    push = usePush()
    return () => h('p')
  })
  await runPages({ host }, ['host'])
  storage.set('varnel:privacy:consent', 'true')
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
})
