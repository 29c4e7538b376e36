import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { App } from '../backend/test-services'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from './world'

const ROUTE = 'pages/keyday-v3/create/index'

const world = await startWorld()
let phone: Page
/** The same user on another phone. */
let other: App

beforeAll(async () => {
  await world.order('notify', { notifications: [] })
  other = await new App(world.backend.apiOrigin).signIn('13800000001')
  phone = await world.openPhone(BIOMETRICS_PASS)
  await signIn(phone, '13800000001')
  await onPage(phone, 'pages/home/index').getByText('精华故事').waitFor()
})
afterAll(world.end)

const page = () => onPage(phone, ROUTE)
const field = () => page().getByLabel('识别内容')
const open = async (query = '') => {
  await control(phone, 'raise', 'openPage', `/${ROUTE}?${query}`)
  await field().waitFor()
}
const hasLeft = () => page().waitFor({ state: 'detached' })
const say = (words: string) => control(phone, 'set', 'speech', { answer: words })

async function press(): Promise<void> {
  await page().locator('.talk').hover()
  await phone.mouse.down()
}

async function unconfirmed(isPrivate: 0 | 1 = 0): Promise<string[]> {
  const { key_days } = await other.ask('key_days/without/confirm', { is_private: isPrivate })
  return key_days!.map(({ title }) => title!)
}

test('what is said while the button is held becomes a key day, unless the finger slides up or the app is left', async () => {
  const before = (await unconfirmed()).length
  await open()
  await say('和周岩聚餐')
  await field().fill('周末')
  await press()
  await expect.poll(() => field().inputValue()).toBe('周末和周岩聚餐')
  await phone.mouse.move(200, 300, { steps: 4 })
  await page().getByText('松手取消').waitFor()
  await phone.mouse.up()
  await expect.poll(() => field().inputValue()).toBe('周末')

  await press()
  await expect.poll(() => field().inputValue()).toBe('周末和周岩聚餐')
  await control(phone, 'raise', 'hideApp')
  await expect.poll(() => field().inputValue()).toBe('周末')
  await control(phone, 'raise', 'showApp')
  await phone.mouse.up()
  expect(await unconfirmed()).toHaveLength(before)

  await press()
  await expect.poll(() => field().inputValue()).toBe('周末和周岩聚餐')
  await phone.mouse.up()
  await hasLeft()
  await expect.poll(unconfirmed).toContain('周末和周岩聚餐')
  expect(await unconfirmed()).toHaveLength(before + 1)
})

test('words to confirm stay in the field until they are sent, and the choice is remembered', async () => {
  await open('isPrivate=1')
  await say('下周体检，提醒我')
  await page().getByText('切换').click()
  await page().getByText('按住说话').waitFor()
  await press()
  await expect.poll(() => field().inputValue()).toBe('下周体检，提醒我')
  await phone.mouse.up()
  await page().getByText('按住说话').waitFor()
  await world.order('fault', { path: 'key_day/publish', times: 1, code: 500 })
  await page().getByLabel('保存').click()
  await expect.poll(() => field().inputValue()).toBe('下周体检，提醒我')
  // The sentence arrives, its answer doesn't.
  await world.order('fault', { path: 'key_day/publish', times: 1, cut: 'after' })
  await control(phone, 'set', 'permissions.push', { answer: 'blocked' })
  await page().getByLabel('保存').click()
  await phone.getByText('以免错过重要日子的提醒').waitFor()
  await phone.getByText('取消', { exact: true }).click()
  await hasLeft()
  expect(await unconfirmed(1)).toHaveLength(1)
  await open()
  await page().getByText('按住说话').waitFor()
})

test('a refused microphone starts nothing; going back from the form skips this page', async () => {
  await control(phone, 'set', 'permissions.record', { answer: 'refused' })
  await press()
  await phone.getByText('您拒绝了麦克风权限').waitFor()
  await phone.mouse.up()
  await phone.getByText('取消', { exact: true }).click()
  await page().getByText('手动填写').click()
  await hasLeft()
  await onPage(phone, 'pages/keyday-v3/edit/index').getByLabel('关闭').click()
  await expect.poll(() => phone.locator('.page').count()).toBe(1)
})
