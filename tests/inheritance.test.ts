import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { App } from '../backend/test-services'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from './world'

const OWNER = '13800000001'
const HEIR = '13800000002'

const world = await startWorld()
afterAll(world.end)

const leave = (phone: Page, route: string) => onPage(phone, route).getByLabel('返回').click()

const RANGE = 'pages/inherit-select-range/index'
const choose = (phone: Page, group: string, name: string) =>
  onPage(phone, RANGE).locator('section', { hasText: group }).getByText(name, { exact: true }).click()

/** From the introduction to the chosen range. Returns the message that the heir gets later. */
async function setUp(phone: Page): Promise<string> {
  await phone.getByRole('button', { name: '我的', exact: true }).click()
  await phone.getByText('预设传承仪式').click()
  await phone.getByRole('button', { name: '开启继承模式' }).click()
  await phone.getByText('我已阅读并同意').click()
  await phone.getByText('下一步').click()
  const form = onPage(phone, 'pages/inherit-set-inheritor/index')
  await form.getByPlaceholder('请输入姓名').fill('周岩')
  await form.getByPlaceholder('请输入联系电话').fill(HEIR)
  await form.getByText('下一步').click()
  await choose(phone, '故事', '家人')
  await choose(phone, '故事', '无标签')
  await choose(phone, '保险柜', '证件')
  await choose(phone, '重要日子', '家人')
  await phone.getByText('确认选择').click()
  await phone.getByText('您的数字遗产方案已就绪').waitFor()
  await world.order('handover', { phone: OWNER })
  return lastMessage()
}

const lastMessage = async () => {
  const messages = await world.order<{ to: string; text: string; code: string }[]>('outbox')
  return messages.findLast(({ to }) => to === HEIR)!.text
}

test('an heir opens what was left to him with the code, reads it, and returns to his own things', async () => {
  await world.order('notify', { notifications: [] })
  const owner = await world.openPhone(BIOMETRICS_PASS, 'owner')
  await signIn(owner, OWNER)
  const message = await setUp(owner)
  await owner.getByText('已选 4/14').waitFor()

  // What lay under a tag that is deleted stays from the heirs until it is chosen by itself.
  const otherPhone = await new App(world.backend.apiOrigin).signIn(OWNER)
  const { tags } = await otherPhone.ask('moment/tags', {})
  await otherPhone.ask('moment/tag/delete', { id: tags!.find(({ name }) => name === '厨房')!.id! })
  await owner.getByText('继承内容').click()
  await choose(owner, '故事', '已删标签')
  // After a lost answer the page doesn't take its own choice for that of another phone.
  await world.order('fault', { path: 'account/inherit/content/update', times: 1, cut: 'after' })
  await owner.getByText('确认选择').click()
  await owner.getByText('网络开小差了').waitFor()
  await owner.getByText('确认选择').click()
  await onPage(owner, RANGE).waitFor({ state: 'detached' })

  // Who goes back while it is saved finds the new range too.
  await owner.getByText('继承内容').click()
  await choose(owner, '故事', '读书')
  await owner.route('**/content/update', async (update) => {
    await onPage(owner, RANGE).waitFor({ state: 'detached' })
    await update.continue()
  })
  await owner.getByText('确认选择').click()
  await owner.getByText('保存中...').waitFor()
  await control(owner, 'raise', 'pressBack')
  await owner.getByText('已选 5/13').waitFor()

  // What was withdrawn on another phone isn't shared again without a question.
  await owner.getByText('继承内容').click()
  await owner.getByText('确认选择').waitFor()
  const { categories } = world.backend.state
  const withdrawn = categories.values().find((one) => one.name === '家人' && one.is_inherit)!
  categories.change(withdrawn.id, { is_inherit: false })
  await owner.getByText('确认选择').click()
  await owner.getByText('内容已在其他设备上更改').waitFor()
  await owner.getByText('取消', { exact: true }).last().click()
  await leave(owner, RANGE)
  // Without an answer nothing is said about what was chosen.
  await leave(owner, 'pages/user/emergency/index')
  await world.order('fault', { path: 'account/inherit', times: 1, code: 500 })
  await owner.getByText('预设传承仪式').click()
  await owner.getByText('加载失败').waitFor()
  expect(await owner.getByText('未选择').count()).toBe(0)
  await owner.close()

  const phone = await world.openPhone(BIOMETRICS_PASS, 'heir')
  await phone.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await phone.evaluate((text) => navigator.clipboard.writeText(text), message)
  await signIn(phone, HEIR)
  await phone.getByText('允许', { exact: true }).click()
  await phone.getByText('林小满 给你留下了').waitFor()
  expect(await phone.evaluate(() => navigator.clipboard.readText())).toBe('')
  await phone.getByText('打开记忆').click()

  const proof = onPage(phone, 'pages/inherit-verify/index')
  await proof.getByPlaceholder('请输入手机号').fill(HEIR)
  await proof.getByText('获取验证码').click()
  await phone.getByText('验证码已发送').waitFor()
  await proof.getByPlaceholder('六位验证码').fill(/\d{6}/.exec(await lastMessage())![0])
  await proof.getByText('进入', { exact: true }).click()

  const doors = onPage(phone, 'pages/inherit-home/index')
  await doors.getByText('保险柜').waitFor()
  expect(await doors.getByText('重要日子').count()).toBe(0)
  await doors.getByText('保险柜').click()
  const vault = onPage(phone, 'pages/inherit-safe/index')
  await vault.getByRole('tab').waitFor()
  expect(await vault.getByRole('tab').allInnerTexts()).toEqual(['证件'])
  expect(await vault.getByLabel('文件夹').count()).toBe(0)
  await leave(phone, 'pages/inherit-safe/index')
  await doors.getByText('故事', { exact: true }).click()
  const stories = onPage(phone, 'pages/inherit-story/index')
  await stories.locator('article').first().waitFor()
  expect(await stories.getByRole('tab').allInnerTexts()).toEqual(['家人', '读书', '无标签'])
  expect(await stories.getByText('仅自己可见').count()).toBe(0)

  // A message tapped meanwhile opens a page of the heir's own: the pages of the other life close first.
  const page = { custom: { action: 'navigate', params: { page: 'pages/vault/index' } } }
  await control(phone, 'raise', 'push', { type: 'click', data: page })
  await onPage(phone, 'pages/vault/index').waitFor()
  await doors.waitFor({ state: 'detached' })
  const lastCall = async () => (await world.order<{ headers: Record<string, string> }[]>('log')).at(-1)!
  await expect.poll(async () => (await lastCall()).headers['inherit-token']).toBe('')
})
