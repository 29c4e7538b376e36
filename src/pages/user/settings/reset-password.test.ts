import { beforeAll, beforeEach, expect, test } from 'vitest'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { pause } from '@/kit/pause'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { open, runPages, service, tap, toasts, type } from '@/testing/pages'
import { hasStartupPassword } from '@/utils/session/startup-password'
import ResetPage from './reset-password.vue'

const RESET = 'pages/user/settings/reset-password'

beforeAll(() => runPages({ [RESET]: ResetPage }, ['pages/home/index']))

beforeEach(async () => {
  storage.keys().forEach(storage.remove)
  controls.forget()
  useUserStore().$patch({ token: 'token', userInfo: { id: 'owner', phone: '13800000001' } })
  await open(`/${RESET}`)
})

const fields = () => [...document.querySelectorAll('input')]
const asksForPassword = () => fields().length === 2

async function enterCode(answer: unknown) {
  service.answers = { verify_current: answer }
  await type('1234')
  tap('下一步')
  await pause(50)
}

async function enterPasswords(...passwords: string[]) {
  for (const [index, field] of fields().entries()) {
    field.value = passwords[index]!
    field.dispatchEvent(new InputEvent('input'))
  }
  await pause(0)
  tap('确认')
  await pause(50)
}

test.each([
  ['refused', undefined, false],
  ['accepted without a proof', { verify_token: '' }, false],
  ['accepted', { verify_token: 'proof' }, true],
])('a code that is %s', async (_, answer, isAccepted) => {
  await enterCode(answer)
  await expect.poll(asksForPassword).toBe(isAccepted)
})

test('the new password must be typed twice', async () => {
  await enterCode({ verify_token: 'proof' })
  await enterPasswords('135790', '135791')
  expect([hasStartupPassword('owner'), toasts().at(-1)]).toEqual([false, '两次输入不一致'])
  await enterPasswords('135790', '135790')
  await expect.poll(() => hasStartupPassword('owner')).toBe(true)
})

test('whoever returns to the app needs a code of his own', async () => {
  await enterCode({ verify_token: 'proof' })
  bus.emit('app:enter-background', 0)
  await expect.poll(asksForPassword).toBe(false)
  // An answer that arrives after the user has left counts for nobody.
  await enterCode(pause(100).then(() => ({ verify_token: 'proof' })))
  bus.emit('app:enter-background', 0)
  await pause(200)
  expect([asksForPassword(), fields()[0]!.value]).toEqual([false, ''])
})
