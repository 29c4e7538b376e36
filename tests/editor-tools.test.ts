import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { BIOMETRICS_PASS, onPage, signIn, startWorld } from './world'

const OWN = '今天去了海边,风很大'

const world = await startWorld()
afterAll(world.end)

const editor = (phone: Page) => onPage(phone, 'pages/moment-editor/index')

test("a text from outside goes behind one's own words, which the rewriting service never harms", async () => {
  await world.order('notify', { notifications: [] })
  const phone = await world.openPhone(BIOMETRICS_PASS)
  await signIn(phone, '13800000001')
  await onPage(phone, 'pages/home/index').locator('button').last().click()
  await phone.getByText('记录文字', { exact: true }).click()
  const text = editor(phone).getByPlaceholder('正文')
  const tool = (name: string, option: string) =>
    editor(phone)
      .getByLabel(name, { exact: true })
      .click()
      .then(() => editor(phone).getByText(option).first().click())
  await text.fill(OWN)

  // A connection that breaks in the middle of a tag.
  await world.order('next', {
    what: 'socket',
    value: { pieces: ['今天去', '了</', 'b>海边，<str'], end: 'error' },
  })
  await tool('AI写作', 'ai润色')
  await phone.getByText(/连接AI/).waitFor()
  expect(await text.inputValue()).toMatch(/^今天[^<]*$/)
  await editor(phone).getByText('重试').click()
  await editor(phone).getByText('AI润色完成').waitFor()
  expect(await text.inputValue()).toBe('今天去了海边，风很大。')
  await editor(phone).getByText('取消').click()
  expect(await text.inputValue()).toBe(OWN)

  // A token that the service no longer accepts. A tap beside the sheet gives the run up.
  await world.order('session', { phone: '13800000001', do: 'expire' })
  await tool('AI写作', 'ai润色')
  await phone.getByText(/连接AI/).waitFor()
  await editor(phone).locator('main').click()
  await editor(phone).getByText('重试').waitFor({ state: 'detached' })
  await tool('AI写作', 'ai润色')
  await editor(phone).getByText('AI润色完成').waitFor()
  await editor(phone).getByText('取消').click()

  const chooser = phone.waitForEvent('filechooser')
  await tool('导入', '图片导入')
  await (await chooser).setFiles('backend/seed/screenshots/memo.png')
  await editor(phone).getByRole('dialog').getByText('上传识别').last().click()
  await expect.poll(() => text.inputValue()).toMatch(`${OWN}\n搬家前要做的事`)
  expect(await editor(phone).locator('.tile').count()).toBe(0)

  await tool('导入', '链接导入')
  await editor(phone)
    .getByPlaceholder(/粘贴站外链接/)
    .fill(`${world.backend.webOrigin}/articles/winter-soup.html`)
  await editor(phone).getByText('上传识别').first().click()
  await expect.poll(async () => (await text.inputValue()).split('\n').length).toBeGreaterThan(8)

  await phone.context().grantPermissions(['geolocation'])
  await editor(phone).getByText('添加地点').click()
  const places = onPage(phone, 'pages/location-select/index')
  await places.locator('input').fill('西湖')
  await places.getByText('西湖·曲院风荷').click()
  await editor(phone).getByLabel('完成').click()
  const isSaved = () => world.backend.state.moments.values().find(({ content }) => content.startsWith(OWN))
  await expect.poll(isSaved).toMatchObject({ location: { name: '西湖·曲院风荷', street: '' } })
})
