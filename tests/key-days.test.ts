import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { local } from '../backend/calls/local-time'
import { App } from '../backend/test-services'
import { KEY_DAY_TYPE, RECURRENT } from '../contract/key-days'
import { finger } from './finger'
import { BIOMETRICS_PASS, chooseFromMenu, control, onPage, signIn, startWorld } from './world'

const OWNER = '13800000001'
const DAY = 24 * 3600_000
/** Recognised, but not yet confirmed: stands above the list. */
const UNCONFIRMED = '把照片寄给奶奶的老邻居'

const world = await startWorld()
beforeAll(() => world.order('notify', { notifications: [] }))
afterAll(world.end)

const home = (phone: Page) => onPage(phone, 'pages/home/index')
const cards = (phone: Page) => home(phone).locator('.key-days article')
const firstListed = (phone: Page) => cards(phone).filter({ hasText: '距离' }).first()

const openKeyDays = (phone: Page) => home(phone).getByText('重要日子', { exact: true }).click()

test('what a person arranges stands on every phone, also offline, and private days only behind a proof', async () => {
  let phone = await world.openPhone(BIOMETRICS_PASS, 'first')
  await signIn(phone, OWNER)
  await openKeyDays(phone)
  await phone.getByText('知道了').click()
  await chooseFromMenu(cards(phone).getByText('选题会'), '置顶')
  await expect.poll(() => firstListed(phone).textContent()).toContain('选题会')

  // A refused proof shows nothing.
  await control(phone, 'set', 'biometrics.authenticate', { fails: 'cancelled' })
  await home(phone).getByLabel('私密模式').click()
  await phone.waitForTimeout(1500)
  expect(await home(phone).getByText('告诉他').count()).toBe(0)
  await control(phone, 'set', 'biometrics.authenticate', { answer: null })
  await home(phone).getByLabel('私密模式').click()
  await home(phone).getByText('告诉他').waitFor()

  // What her father has left to her doesn't get among her own.
  await phone.getByRole('button', { name: '我的', exact: true }).click()
  await phone.getByText('林建国的故事').click()
  await onPage(phone, 'pages/inherit-home/index').getByText('重要日子').click()
  await onPage(phone, 'pages/inherit-key-day/index').getByText('和你妈妈结婚').waitFor()

  const kill = await world.prepareKill(phone)
  await kill()
  phone = await world.openPhone(BIOMETRICS_PASS, 'first')
  await phone.context().route('**/key_days/**', (route) => route.abort())
  await openKeyDays(phone)
  await expect.poll(() => firstListed(phone).textContent()).toContain('选题会')
  expect(await cards(phone).first().textContent(), 'nothing moves when the network is back').toContain(
    UNCONFIRMED,
  )
  for (const title of ['告诉他', '和你妈妈结婚']) expect(await home(phone).getByText(title).count()).toBe(0)

  const service = await new App(world.backend.apiOrigin).signIn(OWNER)
  await service.ask('key_day/publish', { text: '月底搬家', is_private: 0 })
  const second = await world.openPhone(BIOMETRICS_PASS, 'second')
  await signIn(second, OWNER)
  await world.order('fault', { path: 'key_days/without/confirm', times: 1, delay: 500 })
  await openKeyDays(second)
  await firstListed(second).waitFor()
  expect(await cards(second).first().textContent(), 'rows wait for what stands above').toContain('完成识别')
  await expect.poll(() => firstListed(second).textContent()).toContain('选题会')

  // A slow tap on a card's button is no long press on the card, which would ask to delete it.
  await second.getByText('知道了').click()
  const { touch } = await finger(second)
  const cardWith = (hasText: string) => cards(second).filter({ hasText })
  await touch(cardWith(UNCONFIRMED).getByText('确认', { exact: true }), { time: 600 })
  await second.getByText('操作成功').waitFor()
  expect(await second.getByText('确定要删除这个重要日子吗？').isVisible()).toBe(false)
  // One that was cancelled goes, also if the first answer was lost.
  await world.order('fault', { path: 'key_day/confirm_or_cancel', times: 1, cut: 'after' })
  await cardWith('搬家').getByText('取消', { exact: true }).click()
  await cardWith('搬家').waitFor({ state: 'detached' })

  // What becomes private leaves the open list at once, although that can't be loaded again.
  await world.order('fault', { path: 'key_days/list', times: 0, code: 500, message: '稍后再试' })
  await chooseFromMenu(cardWith('选题会'), '添加到私密模式')
  await second.getByText('已添加到私密').waitFor()
  await cardWith('选题会').waitFor({ state: 'detached', timeout: 3000 })
  await world.order('clear', {})
})

test('whoever opens an app without a lock next sees nothing private, and nothing written is lost', async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'unlocked')
  await signIn(phone, OWNER)
  await openKeyDays(phone)
  await phone.getByText('知道了').click()
  await control(phone, 'raise', 'store', { key: 'varnel:settings:background_auth_enabled', value: 'false' })
  await home(phone).getByLabel('私密模式').click()
  await home(phone).getByText('告诉他').click()
  await onPage(phone, 'pages/keyday-v3/detail/index').getByText('编辑').click()
  const form = onPage(phone, 'pages/keyday-v3/edit/index')
  const note = form.getByPlaceholder('备注(选填)')
  await note.fill('别紧张')
  // For a moment after a proof a return needs none.
  await phone.waitForTimeout(1500)
  await control(phone, 'raise', 'hideApp')
  await control(phone, 'raise', 'showApp')

  const proof = form.getByText('验证身份')
  await proof.waitFor()
  // Not only covered: a screen reader would read it.
  expect(await note.isVisible()).toBe(false)
  expect(await phone.getByText('告诉他').count()).toBe(0)
  await proof.click()
  await proof.waitFor({ state: 'hidden' })
  expect(await note.inputValue()).toBe('别紧张')
  await note.click()

  // Screenshots were forbidden all the time, and are allowed again.
  await control(phone, 'raise', 'pressBack')
  await form.waitFor({ state: 'detached' })
  const calls = (await control(phone, 'records', 'call')) as { name: string; detail: unknown }[]
  const forbidden = calls.filter(({ name }) => name === 'system.forbidScreenshots')
  expect(forbidden.map(({ detail }) => detail)).toEqual([[true], [false]])
})

test('many unconfirmed key days lock nobody in, and on the next morning all count anew', async () => {
  const service = await new App(world.backend.apiOrigin).signIn(OWNER)
  const today = local(Date.now() / 1000).format('YYYY-MM-DD 00:00:00')
  const repetition = { type: KEY_DAY_TYPE.ANNIVERSARY, recurrent: RECURRENT.WEEKLY, start_time: today }
  await service.ask('key_day/update', { id: '', title: '给外婆打电话', ...repetition })
  const { key_days: listed } = await service.ask('key_days/list', { is_private: 0, limit: 100 })
  const weekly = listed!.find(({ title }) => title === '给外婆打电话')!
  for (let count = 1; count <= 8; count++)
    await service.ask('key_day/publish', { text: `下周去第${count}家医院`, is_private: 0 })

  const phone = await world.openPhone(BIOMETRICS_PASS, 'full')
  await signIn(phone, OWNER)
  await openKeyDays(phone)
  await expect.poll(() => cards(phone).filter({ hasText: '完成识别' }).count()).toBeGreaterThanOrEqual(8)
  // The guide to the private mode would come now, but its button would be out of sight.
  await phone.waitForTimeout(1500)
  await phone.getByRole('button', { name: '我的', exact: true }).click()

  const { key_days = [] } = await service.ask('key_days/without/confirm', { is_private: 0 })
  for (const { id } of key_days) await service.ask('key_day/delete', { id: id! })
  // Opened without network, it loads when the network is back.
  await world.cutNetwork(phone, true)
  await control(phone, 'raise', 'openPage', `/pages/keyday-v3/detail/index?id=${weekly.id}`)
  const detail = onPage(phone, 'pages/keyday-v3/detail/index')
  await detail.getByText('加载失败').waitFor()
  await world.cutNetwork(phone, false)
  await expect.poll(() => detail.textContent()).toMatch(/距离\s*0/)
  await control(phone, 'raise', 'hideApp')
  await world.order('clock', { offset: DAY })
  await phone.evaluate((day) => {
    const now = Date.now.bind(Date)
    Date.now = () => now() + day
  }, DAY)
  await control(phone, 'raise', 'showApp')
  await expect.poll(() => detail.textContent()).toMatch(/距离\s*6/)
  await control(phone, 'raise', 'pressBack')
  await openKeyDays(phone)
  const card = cards(phone).filter({ hasText: '给外婆打电话' })
  await expect.poll(() => card.textContent()).toContain('006')
  await phone.getByText('知道了').click()
})
