import { afterAll, expect, test } from 'vitest'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from './world'

const world = await startWorld()
afterAll(world.end)

test('canned stories show while they are switched on, and leave nothing behind', async () => {
  await world.order('notify', { notifications: [] })
  let phone = await world.openPhone(BIOMETRICS_PASS)
  await signIn(phone, '13800000001')
  await onPage(phone, 'pages/home/index').waitFor()

  const restart = async (value: boolean) => {
    await control(phone, 'raise', 'store', { key: 'ENABLE_MOCK', value })
    await phone.context().close()
    phone = await world.openPhone(BIOMETRICS_PASS)
    await phone.getByText('发现').last().click()
  }
  await restart(true)
  const canned = () => phone.getByText(/今天沿着江边/)
  await canned().first().waitFor()
  // The list keeps only what is near the screen.
  const seen = new Set<string>()
  const scrollOn = async () => {
    for (const text of await canned().allTextContents()) seen.add(text)
    await canned().last().scrollIntoViewIfNeeded()
    return seen.size
  }
  await expect.poll(scrollOn, { timeout: 30_000 }).toBe(30)
  await phone.getByText('没有更多了').last().waitFor()

  await restart(false)
  await world.cutNetwork(phone, true)
  await phone.waitForTimeout(1000)
  expect(await canned().count()).toBe(0)
})
