import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { finger } from './finger'
import { BIOMETRICS_PASS, CLIP, control, onPage, signIn, startWorld } from './world'

const OWNER = '13800000001'
const NEWCOMER = '13900000007'
const PASSWORD = '135790'

const world = await startWorld()
afterAll(world.end)
await world.order('notify', { notifications: [] })

const vault = (phone: Page) => onPage(phone, 'pages/vault/index')
const editor = (phone: Page) => onPage(phone, 'pages/vault/edit/index')
const detail = (phone: Page) => onPage(phone, 'pages/vault/detail/index')

async function openVault(phone: Page, password = PASSWORD): Promise<void> {
  await phone.getByRole('button', { name: '我的', exact: true }).click()
  await phone.getByText('去存储').click()
  await typePassword(phone, password)
}

async function typePassword(phone: Page, password: string): Promise<void> {
  await phone.getByLabel('六位数字密码').last().fill(password)
}

/** Noise doesn't get smaller as JPEG, so its upload takes a while. */
async function photo(name: string, width: number) {
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
  const picture = sharp({ create: { width, height: width, channels: 3, background: '#fff', noise } })
  return { name, mimeType: 'image/png', buffer: await picture.png().toBuffer() }
}

const isShown = (picture: Element) => (picture as HTMLImageElement).naturalWidth > 0

async function addPhotos(phone: Page, photos: Awaited<ReturnType<typeof photo>>[]): Promise<void> {
  await editor(phone).getByText('图片/视频').click()
  const chooser = phone.waitForEvent('filechooser')
  await phone.getByText('从相册选择', { exact: true }).click()
  await (await chooser).setFiles(photos)
}

async function untilUploaded(phone: Page, count: number) {
  await expect.poll(() => editor(phone).locator('.tile').count()).toBe(count)
  await expect.poll(() => editor(phone).locator('.tile .mask').count()).toBe(0)
}

test('a photo whose upload died with the phone is sent again and attached once', async () => {
  let phone = await world.openPhone(BIOMETRICS_PASS, 'owner')
  await signIn(phone, NEWCOMER)
  // The first password must be typed twice.
  await openVault(phone)
  await phone.getByText('请再次确认').waitFor()
  await typePassword(phone, '135709')
  await phone.getByText('两次输入不一致').waitFor()
  await typePassword(phone, PASSWORD)
  await vault(phone).getByLabel('添加').click()
  await phone.getByText('文本内容').click()
  await editor(phone).getByRole('button', { name: '取消' }).click()
  await editor(phone).getByPlaceholder('标题').fill('租房')
  await addPhotos(phone, [await photo('a.png', 200), CLIP, await photo('b.png', 200), CLIP])
  await untilUploaded(phone, 4)
  await editor(phone).getByText('保存', { exact: true }).click()
  await editor(phone).waitFor({ state: 'detached' })

  await vault(phone).getByText('租房', { exact: true }).click()
  await detail(phone).getByLabel('编辑').click()
  await expect.poll(() => editor(phone).locator('.tile').count()).toBe(4)
  const network = await phone.context().newCDPSession(phone)
  const slow = { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: 200_000 }
  await network.send('Network.emulateNetworkConditions', slow)
  await addPhotos(phone, [await photo('c.png', 60), await photo('d.png', 1500)])
  await editor(phone)
    .getByText(/上传 \d+%/)
    .waitFor()
  await expect.poll(() => editor(phone).locator('.tile .mask').count()).toBe(1)
  await editor(phone).getByText('保存', { exact: true }).click()
  await phone.getByText('媒体上传中').waitFor()
  const kill = await world.prepareKill(phone)
  await kill()

  phone = await world.openPhone(BIOMETRICS_PASS, 'owner')
  await openVault(phone)
  await phone.getByText('[租房] 有文件上传失败').click()
  await editor(phone).getByText('重新上传').waitFor()
  // It ends while the vault is closed: whoever opens that again sees the photo.
  await world.order('session', { phone: NEWCOMER, do: 'vault_expire' })
  await editor(phone).getByText('重新上传').click()
  await typePassword(phone, PASSWORD)
  await expect.poll(() => editor(phone).locator('.tile .mask').count()).toBe(0)
  await expect.poll(() => editor(phone).locator('.tile img').last().evaluate(isShown)).toBe(true)
  await editor(phone).getByText('保存', { exact: true }).click()
  await editor(phone).waitFor({ state: 'detached' })

  const { vaultItems } = world.backend.state
  expect(vaultItems.filter(({ title }) => title === '租房').map(({ medias }) => medias.length)).toEqual([6])
})

test('without a proof nothing of the vault can be read, and nothing typed is lost', async () => {
  const system = { 'system.device': { answer: { platform: 'ios' } } }
  const phone = await world.openPhone({ ...BIOMETRICS_PASS, ...system }, 'second')
  await signIn(phone, OWNER)
  await openVault(phone)
  await vault(phone).getByLabel('显示内容').first().click()
  await vault(phone).getByLabel('隐藏内容').waitFor()
  await vault(phone).getByText('家里的无线网').click()
  await detail(phone).getByText('chidian-haode-77').waitFor()
  await detail(phone).getByLabel('返回').click()
  await detail(phone).waitFor({ state: 'detached' })

  // Whoever leaves the app from a photo finds the vault closed, however soon he leaves.
  await vault(phone).getByText('工资卡').click()
  await detail(phone).locator('.tile').first().click()
  await phone.locator('.van-image-preview__image').first().waitFor()
  await control(phone, 'raise', 'hideApp')
  await control(phone, 'raise', 'showApp')
  await phone.getByLabel('六位数字密码').last().waitFor()
  await phone.locator('.van-image-preview__image').first().waitFor({ state: 'hidden' })
  // iOS's swipe back closes the sheet, but not the locked page.
  await phone.goBack()
  await phone.getByLabel('六位数字密码').last().waitFor({ state: 'hidden' })
  await phone.goBack()
  await detail(phone).getByText('进入保险柜').click()
  await typePassword(phone, PASSWORD)
  await detail(phone).getByLabel('返回').click()
  await detail(phone).waitFor({ state: 'detached' })
  expect(await vault(phone).getByLabel('隐藏内容').count()).toBe(0)

  await vault(phone).locator('nav').getByText('证件').click()
  await vault(phone).getByText('租房合同').click()
  await detail(phone).getByText('房屋租赁合同.pdf').click()
  const file = onPage(phone, 'pages/vault/export-preview')
  await file.locator('canvas').waitFor()
  await file.getByLabel('返回').click()
  await detail(phone).getByLabel('编辑').click()
  await editor(phone).getByPlaceholder('标题').fill('新的合同')

  // The service ends the token: the next call finds out.
  await world.order('session', { phone: OWNER, do: 'vault_expire' })
  await editor(phone).getByText('保存', { exact: true }).click()
  await phone.getByLabel('六位数字密码').last().waitFor()
  expect(await phone.locator('body').textContent()).not.toMatch(/陈阿姨|合同/)
  await typePassword(phone, PASSWORD)
  await expect.poll(() => editor(phone).getByPlaceholder('标题').inputValue()).toBe('新的合同')

  // The browser saves what stands in fields a moment later.
  await phone.waitForTimeout(2000)
  await phone.context().close()
  const lease = world.backend.state.objects.values().find(({ drawing }) => drawing === 'lease')!
  const paper = await readFile(world.backend.store.fileOf(lease.id))
  expect(await world.isOnPhone(Buffer.from('陈阿姨', 'utf16le'), 'second')).toBe(false)
  expect(await world.isOnPhone(paper.subarray(0, 500), 'second')).toBe(false)
})

async function newItem(phone: Page, title: string, photos: Awaited<ReturnType<typeof photo>>[] = []) {
  await vault(phone).getByLabel('添加').click()
  await phone.getByText('文本内容').click()
  await editor(phone).getByRole('button', { name: '取消' }).click()
  await editor(phone).getByPlaceholder('标题').fill(title)
  if (photos.length) await addPhotos(phone, photos)
  await untilUploaded(phone, photos.length)
}

const tapSave = (phone: Page) => editor(phone).getByText('保存', { exact: true }).click()
const save = async (phone: Page) => {
  await tapSave(phone)
  await editor(phone).waitFor({ state: 'detached' })
}

/** One of a phone's clocks stands still while it sleeps. */
async function sleep(phone: Page, time: number) {
  await phone.waitForTimeout(time)
  await phone.evaluate((time) => {
    const awake = performance.now.bind(performance)
    performance.now = () => awake() - time
  }, time)
}

test.each([
  ['arrived', 'after'],
  ['were lost', 'before'],
] as const)('saves that %s without an answer make one item, with each photo once', async (_, cut) => {
  const phone = await world.openPhone(BIOMETRICS_PASS, cut)
  await signIn(phone, OWNER)
  await openVault(phone)
  const before = world.backend.state.vaultItems.values().length
  // Without title and text two items look the same.
  await newItem(phone, '', [await photo('first.png', 60)])
  await save(phone)
  await phone.waitForTimeout(2100)
  await newItem(phone, '', [await photo('second.png', 60)])
  await world.order('fault', { path: 'safe_box/file/save', times: 0, cut })
  for (const [index, title] of ['', '改名'].entries()) {
    await editor(phone).getByPlaceholder('标题').fill(title)
    await tapSave(phone)
    await phone.getByText('网络开小差了').waitFor()
    await sleep(phone, 2100)
    await addPhotos(phone, [await photo('more.png', 60)])
    await untilUploaded(phone, index + 2)
  }
  await world.order('clear', {})
  await editor(phone).getByPlaceholder('标题').fill('改名后')
  await save(phone)
  const added = () =>
    world.backend.state.vaultItems
      .values()
      .slice(before)
      .map(({ title, medias }) => [title, medias.length])
  const expected = [
    ['', 1],
    ['改名后', 3],
  ]
  expect(added()).toEqual(expected)

  // A removed photo is gone, also if it was attached without an answer.
  await vault(phone).getByText('改名后').first().click()
  await detail(phone).getByLabel('编辑').click()
  await untilUploaded(phone, 3)
  // The app tries again by itself, each time in vain.
  await world.order('fault', { path: 'safe_box/file/attachment/add', times: 0, cut })
  await addPhotos(phone, [await photo('removed.png', 60)])
  await editor(phone).getByText('重新上传').waitFor()
  await editor(phone).locator('.tile').last().getByLabel('删除').click()
  await world.order('clear', {})
  await save(phone)
  expect(added()).toEqual(expected)
  await detail(phone).getByLabel('返回').click()
  await detail(phone).waitFor({ state: 'detached' })

  // Whoever leaves the vault closes it.
  await vault(phone).getByLabel('返回').click()
  await vault(phone).waitFor({ state: 'detached' })
  await phone.getByText('去存储').click()
  await phone.getByLabel('六位数字密码').last().waitFor()
  await phone.close()
})

test('files keep their order, open by their names, and no field stays under the keyboard', async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'sorting')
  await signIn(phone, OWNER)
  await openVault(phone)
  await vault(phone).getByLabel('添加').click()
  const chooser = phone.waitForEvent('filechooser')
  await phone.getByText('文件', { exact: true }).click()
  // Phones don't know the type of each file.
  const video = { name: 'a.mov', mimeType: 'application/octet-stream', buffer: CLIP.buffer }
  const damaged = { ...video, name: 'b.avi', buffer: Buffer.from('damaged') }
  await (await chooser).setFiles([video, damaged])
  await editor(phone).getByPlaceholder('标题').fill('两个文件')
  await expect.poll(() => editor(phone).locator('progress').count()).toBe(0)
  // Only a tap on the × removes a file, none beside it.
  const { touch } = await finger(phone)
  await touch(editor(phone).getByLabel('删除').last(), { left: 28 })
  const { x, y } = (await editor(phone).getByText('b.avi').boundingBox())!
  await editor(phone).getByText('a.mov').hover()
  await phone.mouse.down()
  await phone.locator('.is-dragged').waitFor()
  await phone.mouse.move(x, y)
  await phone.mouse.up()
  await save(phone)
  const stored = world.backend.state.vaultItems.values().find(({ title }) => title === '两个文件')
  expect(stored?.files.map(({ name }) => name)).toEqual(['b.avi', 'a.mov'])

  await vault(phone).getByText('两个文件').click()
  await detail(phone).getByText('a.mov').click()
  const player = onPage(phone, 'pages/vault/export-preview').locator('video')
  await expect.poll(() => player.evaluate((video: HTMLVideoElement) => video.duration)).toBeGreaterThan(3)
  await phone.goBack()
  await player.waitFor({ state: 'detached' })
  await detail(phone).getByText('b.avi').click()
  const unreadable = onPage(phone, 'pages/vault/file-preview')
  for (const _ of ['once', 'again']) {
    const downloading = phone.waitForEvent('download')
    await unreadable.getByText('安全导出').click()
    const download = await downloading
    expect(download.suggestedFilename()).toBe('b.avi')
    expect(await readFile(await download.path(), 'utf8')).toBe('damaged')
  }
  await phone.goBack()
  await unreadable.waitFor({ state: 'detached' })
  await phone.goBack()
  await detail(phone).waitFor({ state: 'detached' })

  await vault(phone).getByText('公司收件地址').click()
  await detail(phone).getByLabel('编辑').click()
  const field = editor(phone).locator('[data-voice=phone]')
  await field.click()
  await control(phone, 'raise', 'keyboard', 300)
  const bottomOf = (selector: string) =>
    editor(phone)
      .locator(selector)
      .evaluate((element) => element.getBoundingClientRect().bottom)
  await expect
    .poll(async () => (await bottomOf('main')) - (await bottomOf('[data-voice=phone]')))
    .toBeGreaterThan(30)
  await phone.close()
})

test('two phones that change an item differently lose nothing', async () => {
  const phones: Page[] = []
  for (const name of ['left', 'right']) {
    const phone = await world.openPhone(BIOMETRICS_PASS, name)
    await signIn(phone, OWNER)
    await openVault(phone)
    await vault(phone).getByText('常用邮箱').click()
    await detail(phone).getByLabel('编辑').click()
    await editor(phone).getByPlaceholder('标题').waitFor()
    phones.push(phone)
  }
  const [left, right] = phones as [Page, Page]
  await editor(left).getByLabel('密码').fill('new-password')
  await save(left)
  await editor(right).getByPlaceholder('标题').fill('我的邮箱')
  await save(right)
  const stored = () => world.backend.state.vaultItems.values().find(({ title }) => title === '我的邮箱')
  expect(stored()?.content).toContain('new-password')

  for (const phone of phones) {
    await detail(phone).getByLabel('编辑').click()
    await editor(phone)
      .getByLabel('密码')
      .fill(`from ${phone === left ? 'left' : 'right'}`)
  }
  await save(left)
  await editor(right).getByText('保存', { exact: true }).click()
  await right.getByText('内容已在其他设备上更改').waitFor()
  await right.getByText('取消', { exact: true }).last().click()
  expect(stored()?.content).toContain('from left')
})

test('the list shows where an item is, also after a move that the user has not waited for', async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'moving')
  await signIn(phone, OWNER)
  await openVault(phone)
  const entry = vault(phone).getByText('爸爸家地址')
  const path = 'safe_box/file/folder/update'
  async function move() {
    await detail(phone).getByLabel('更多').click()
    await phone.getByText('移动到').click()
    await phone.getByRole('dialog').getByText('家人').click()
  }
  await entry.click()
  // Another phone has deleted the folder, not the item.
  await world.order('fault', { path, times: 1, code: 404, message: '内容不存在' })
  await move()
  await phone.getByText('内容不存在').waitFor()
  await world.order('fault', { path, times: 1, delay: 1500 })
  await move()
  await phone.getByText('移动中...').waitFor()
  await control(phone, 'raise', 'pressBack')
  await detail(phone).waitFor({ state: 'detached' })
  await entry.waitFor({ state: 'detached' })
  await phone.close()
})

test('an open vault still shows its pictures after the phone has slept for an hour', async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'asleep')
  await signIn(phone, OWNER)
  await openVault(phone)
  const entry = vault(phone).locator('.entry').filter({ hasText: '工资卡' })
  await entry.waitFor()
  const hour = 3_700_000
  await world.order('clock', { offset: hour })
  await phone.evaluate((hour) => {
    const now = Date.now.bind(Date)
    Date.now = () => now() + hour
  }, hour)
  await entry.getByLabel('显示内容').click()
  await expect.poll(() => entry.locator('.cover').evaluate(isShown)).toBe(true)
})
