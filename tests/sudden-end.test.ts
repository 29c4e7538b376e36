import { afterAll, expect, test } from 'vitest'
import { onPage, signIn, startWorld, steer, UNLOCKED } from './world'

const HOME = 'pages/home/index'
const SETTINGS = 'pages/user/settings/password'

const world = await startWorld()
afterAll(world.end)

test('what was changed in the last moment before the phone died holds at the next start', async () => {
  let phone = await world.openPhone(UNLOCKED)
  await signIn(phone, '13800000002')
  await onPage(phone, HOME).waitFor()
  await steer(phone, 'raise', 'openPage', `/${SETTINGS}`)
  const lock = phone.getByRole('switch', { name: '启动应用密码' })
  await lock.waitFor()
  const die = await world.prepareDeath(phone)
  await lock.click()
  await die()

  phone = await world.openPhone()
  await onPage(phone, HOME).waitFor()
  expect(await phone.locator('.page').count()).toBe(1)
})
