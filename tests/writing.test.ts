import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { afterAll, expect, test } from 'vitest'
import { App, draft } from '../backend/test-services'
import { MOMENT_BIZ } from '../contract/moments'
import { finger } from './finger'
import { BIOMETRICS_PASS, CLIP, control, onPage, signIn, startWorld } from './world'

const WRITER = '13800000002'
const TEXT = '周末带爸妈去海边'

const world = await startWorld()
afterAll(world.end)

const editor = (phone: Page) => onPage(phone, 'pages/moment-editor/index')
const home = (phone: Page) => onPage(phone, 'pages/home/index')
const done = (phone: Page) => editor(phone).getByLabel('完成').click()

const photo = async (background: string) => ({
  name: `${background}.png`,
  mimeType: 'image/png',
  buffer: await sharp({ create: { width: 400, height: 300, channels: 3, background } })
    .png()
    .toBuffer(),
})

async function create(phone: Page, kind: string) {
  await home(phone).locator('button').last().click()
  await phone.getByText(kind, { exact: true }).click()
}

const tiles = (phone: Page) =>
  editor(phone)
    .locator('.tile img')
    .evaluateAll((pictures) => pictures.map((picture) => (picture as HTMLImageElement).src))

test('photos and words outlive a dead phone, and are saved once', async () => {
  await world.order('notify', { notifications: [] })
  let phone = await world.openPhone(BIOMETRICS_PASS)
  await signIn(phone, WRITER)
  await home(phone).waitFor()

  const chooser = phone.waitForEvent('filechooser')
  await create(phone, '从相册选择')
  await (await chooser).setFiles([...(await Promise.all(['black', 'red', 'green', 'blue'].map(photo))), CLIP])
  await phone.getByText('另外1个未添加').waitFor()
  await editor(phone).getByPlaceholder('正文').fill(TEXT)
  await expect.poll(async () => (await tiles(phone)).length).toBe(4)
  // A double tap on × removes one photo.
  await editor(phone).getByLabel('删除').first().dblclick()
  expect(await tiles(phone)).toHaveLength(3)
  // A tap on the middle of a photo opens it, a long press sorts.
  const { touch, drag } = await finger(phone)
  const tile = editor(phone).locator('.tile')
  await touch(tile.first())
  const preview = phone.locator('.van-image-preview__image').first()
  await preview.waitFor()
  await control(phone, 'raise', 'pressBack')
  await preview.waitFor({ state: 'hidden' })
  const [red, ...others] = await tiles(phone)
  await drag(tile.first(), tile.nth(2))
  await expect.poll(() => tiles(phone)).toEqual([...others, red])

  const reopen = async () => {
    const kill = await world.prepareKill(phone)
    await kill()
    phone = await world.openPhone(BIOMETRICS_PASS)
    await home(phone).waitFor()
    await create(phone, '从相册选择')
  }

  const expectDraft = async () => {
    await expect.poll(async () => (await tiles(phone)).length).toBe(3)
    expect(await editor(phone).getByPlaceholder('正文').inputValue()).toBe(TEXT)
  }
  // Words are kept as soon as the user stops typing for a moment.
  await phone.waitForTimeout(3000)
  await reopen()
  await expectDraft()

  // The service has saved it, but its answer is lost: nobody may save it again.
  await world.order('fault', { path: 'moment/save', times: 0, cut: 'after' })
  await done(phone)
  await phone.getByText('网络开小差了').waitFor()
  await world.order('clear', {})
  await reopen()
  await phone.getByText(/上次的内容/).waitFor()
  expect(await editor(phone).getByPlaceholder('正文').inputValue()).toBe('')
  await editor(phone).getByLabel('返回').click()
  await home(phone).getByText(TEXT).waitFor()

  const service = await new App(world.backend.apiOrigin).signIn(WRITER)
  const { moments = [] } = await service.ask('moments', { biz: MOMENT_BIZ.PERSONAL })
  const saved = moments.filter(({ content }) => content === TEXT)
  expect(saved).toHaveLength(1)
  const colours = await Promise.all(
    saved[0]!.media!.image_urls!.map(async (url) => {
      const { channels } = await sharp(await (await fetch(url)).arrayBuffer()).stats()
      return channels.map(({ mean }) => Math.round(mean / 100)).join('')
    }),
  )
  expect(colours).toEqual(['010', '003', '300'])

  // A text draft and one that is begun with photos after it know nothing of each other.
  const text = () => editor(phone).getByPlaceholder('正文')
  async function leaveDraft(words: string) {
    await text().fill(words)
    await editor(phone).getByLabel('返回').click()
    await phone.getByText('保存', { exact: true }).click()
    await editor(phone).waitFor({ state: 'detached' })
  }
  await create(phone, '记录文字')
  await leaveDraft('明天买米')
  const secondChooser = phone.waitForEvent('filechooser')
  await create(phone, '从相册选择')
  await (await secondChooser).setFiles(await photo('white'))
  await leaveDraft('雪后的院子')
  await create(phone, '从相册选择')
  await expect.poll(() => text().inputValue()).toBe('雪后的院子')
  expect(await tiles(phone)).toHaveLength(1)
  await expect.poll(() => editor(phone).locator('.tile .mask').count()).toBe(0)
  await done(phone)
  await editor(phone).waitFor({ state: 'detached' })
  await create(phone, '记录文字')
  await expect.poll(() => text().inputValue()).toBe('明天买米')
  await editor(phone).getByLabel('返回').click()

  // "另存" keeps the first moment, also if the answer to the second is lost: photo and chosen time are the same.
  async function loseSave(cut: 'before' | 'after', question?: string) {
    await world.order('fault', { path: 'moment/save', times: 1, cut })
    await done(phone)
    if (question) await phone.getByText(question, { exact: true }).click()
    await phone.getByText('网络开小差了').waitFor()
  }
  const thirdChooser = phone.waitForEvent('filechooser')
  await create(phone, '从相册选择')
  await (await thirdChooser).setFiles(await photo('black'))
  await text().fill('年夜饭')
  await editor(phone)
    .getByText(/^\d{4}\.\d\d/)
    .click()
  await phone.getByText('确定', { exact: true }).click()
  await expect.poll(() => editor(phone).locator('.tile .mask').count()).toBe(0)
  await loseSave('after')
  await leaveDraft('年夜饭，饺子')
  await create(phone, '从相册选择')
  await loseSave('before', '另存')
  await done(phone)
  await editor(phone).waitFor({ state: 'detached' })
  const { moments: dinners = [] } = await service.ask('moments', { biz: MOMENT_BIZ.PERSONAL })
  expect(dinners.map(({ content }) => content)).toEqual(expect.arrayContaining(['年夜饭', '年夜饭，饺子']))
})

test('the draft of a moment that was saved after all never harms it, nor does an edit what others changed', async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'second')
  await signIn(phone, WRITER)
  await home(phone).waitFor()
  const text = editor(phone).getByPlaceholder('正文')
  const service = await new App(world.backend.apiOrigin).signIn(WRITER)
  const saved = async (content: string) => {
    const { moments = [] } = await service.ask('moments', { biz: MOMENT_BIZ.PERSONAL })
    return moments.filter((moment) => moment.content === content)
  }

  await create(phone, '记录文字')
  await text.fill('外婆的生日')
  await world.order('fault', { path: 'moment/save', times: 0, cut: 'after' })
  await done(phone)
  await phone.getByText('网络开小差了').waitFor()
  await editor(phone).getByLabel('返回').click()
  await phone.getByText('保存', { exact: true }).click()
  await editor(phone).waitFor({ state: 'detached' })
  await world.order('clear', {})

  // Now nobody can tell whether it was saved.
  await world.order('fault', { path: 'search/site/moments', times: 0, cut: 'before' })
  await create(phone, '记录文字')
  await expect.poll(() => text.inputValue()).toBe('外婆的生日')
  await world.order('clear', {})
  await text.fill('')
  await editor(phone).getByLabel('返回').click()
  await editor(phone).waitFor({ state: 'detached' })
  expect(await saved('外婆的生日')).toHaveLength(1)

  // Two lost answers with a change between them.
  await create(phone, '记录文字')
  await text.fill('双重甲')
  for (const words of ['双重甲', '双重甲乙']) {
    await text.fill(words)
    await world.order('fault', { path: 'moment/save', times: 1, cut: 'after' })
    await done(phone)
    await expect.poll(async () => (await saved(words)).length).toBe(1)
    await expect
      .poll(() =>
        editor(phone)
          .locator('main')
          .evaluate((main) => (main as HTMLElement).inert),
      )
      .toBe(false)
  }
  await done(phone)
  await editor(phone).waitFor({ state: 'detached' })
  expect([await saved('双重甲'), await saved('双重甲乙')].map(({ length }) => length)).toEqual([0, 1])

  // A lost answer, then more words in a draft: still one moment.
  await create(phone, '记录文字')
  await text.fill('三月')
  await world.order('fault', { path: 'moment/save', times: 0, cut: 'after' })
  await done(phone)
  await phone.getByText('网络开小差了').waitFor()
  await world.order('clear', {})
  await text.fill('三月，下雨')
  await editor(phone).getByLabel('返回').click()
  await phone.getByText('保存', { exact: true }).click()
  await editor(phone).waitFor({ state: 'detached' })
  await create(phone, '记录文字')
  await expect.poll(() => text.inputValue()).toBe('三月，下雨')
  // A question that was closed isn't answered.
  await done(phone)
  await phone.getByText('更新', { exact: true }).waitFor()
  await control(phone, 'raise', 'pressBack')
  await phone.getByText('更新', { exact: true }).waitFor({ state: 'hidden' })
  await done(phone)
  await phone.getByText('更新', { exact: true }).waitFor()
  // Another phone marks it during the question, and deletes it during the next one: a new one keeps the mark.
  const march = (await saved('三月'))[0]!.id!
  await service.ask('moment/is_featured/update', { id: march, is_featured: true })
  await world.order('fault', { path: 'moment/save', times: 1, cut: 'before' })
  await phone.getByText('更新', { exact: true }).click()
  await phone.getByText('网络开小差了').waitFor()
  await done(phone)
  await phone.getByText('更新', { exact: true }).waitFor()
  await service.ask('moment/delete', { id: march })
  await phone.getByText('更新', { exact: true }).click()
  await phone.getByText('确定', { exact: true }).click()
  await editor(phone).waitFor({ state: 'detached' })
  expect(await saved('三月，下雨')).toMatchObject([{ is_featured: true }])
  // Its draft is gone.
  await create(phone, '记录文字')
  expect(await text.inputValue()).toBe('')
  await editor(phone).getByLabel('返回').click()

  const [moment] = await saved('外婆的生日')
  const id = moment!.id!
  const publish = (is_public: boolean) =>
    service.ask('moment/is_public/update', { id, is_public, topic_ids: [] })
  await publish(true)
  await control(phone, 'raise', 'openPage', `/pages/story-feed-detail/index?id=${id}`)
  await phone.getByLabel('编辑').click()
  await expect.poll(() => text.inputValue()).toBe('外婆的生日')
  // Nothing was sent yet, so nothing may have arrived.
  await control(phone, 'forget')
  await text.fill('外婆')
  await editor(phone).getByLabel('返回').click()
  await phone.getByText('放弃修改', { exact: true }).click()
  await editor(phone).waitFor({ state: 'detached' })
  expect(await control(phone, 'records', 'toast')).toEqual([])
  await phone.getByLabel('编辑').click()
  await expect.poll(() => text.inputValue()).toBe('外婆的生日')

  async function loseAnswer(words: string) {
    await text.fill(words)
    await world.order('fault', { path: 'moment/save', times: 1, cut: 'after' })
    await done(phone)
    await phone.getByText('网络开小差了').waitFor()
    expect(await saved(words)).toHaveLength(1)
  }
  // A change that is given up may have arrived: the user is told, and sees it. What another phone has changed stays.
  await service.ask('moment/is_featured/update', { id, is_featured: true })
  await loseAnswer('外婆今天走了')
  await publish(false)
  await editor(phone).getByLabel('返回').click()
  await phone.getByText('放弃修改', { exact: true }).click()
  await phone.getByText('内容可能已保存').waitFor()
  await editor(phone).waitFor({ state: 'detached' })
  await onPage(phone, 'pages/story-feed-detail/index').getByText('外婆今天走了').waitFor()
  await phone.getByLabel('编辑').click()
  await expect.poll(() => text.inputValue()).toBe('外婆今天走了')
  expect(await saved('外婆今天走了')).toMatchObject([{ is_public: false, is_featured: true }])

  // It also stays if the change is saved again.
  await loseAnswer('外婆八十岁了')
  await publish(true)
  await service.ask('moment/is_featured/update', { id, is_featured: false })
  await done(phone)
  await editor(phone).waitFor({ state: 'detached' })
  expect(await saved('外婆八十岁了')).toMatchObject([{ is_public: true, is_featured: false }])

  // Only a change of the same is a question. A photo that was removed there has no file any more.
  const { buffer } = await photo('red')
  const [first, second] = [await service.upload(buffer), await service.upload(buffer)].map(({ url }) => url)
  const moment_time = Number(moment!.moment_time)
  const saveThere = (content: string, image_urls: string[]) =>
    service.ask('moment/save', {
      ...draft({ title: '', content, moment_time, media: { image_urls, videos: [] } }),
      id,
    })
  // What another phone has written after a lost answer stays, also if the change is given up.
  await phone.getByLabel('编辑').click()
  await expect.poll(() => text.inputValue()).toBe('外婆八十岁了')
  await loseAnswer('外婆九十岁了')
  await saveThere('外婆八十一岁了', [])
  await editor(phone).getByLabel('返回').click()
  await phone.getByText('放弃修改', { exact: true }).click()
  await phone.getByText('内容可能已保存').waitFor()
  await editor(phone).waitFor({ state: 'detached' })
  expect(await saved('外婆八十一岁了')).toHaveLength(1)

  await saveThere('外婆八十岁了', [first!, second!])
  await phone.getByLabel('编辑').click()
  await expect.poll(() => text.inputValue()).toBe('外婆八十岁了')
  await saveThere('外婆八十大寿', [second!])
  await editor(phone).getByLabel('删除').last().click()
  await text.fill('外婆八十岁了！')
  await done(phone)
  await phone.getByText('内容已在其他设备上更改').waitFor()
  await phone.getByText('取消', { exact: true }).click()
  // Another phone makes it private and marks it during the question.
  await publish(true)
  await done(phone)
  await phone.getByText('覆盖', { exact: true }).waitFor()
  await publish(false)
  await service.ask('moment/is_featured/update', { id, is_featured: true })
  // The page below shows what was saved, also without a line from then on.
  await phone.route('**/moment/save', async (route) => {
    await world.order('fault', { path: 'moment', times: 0, cut: 'before' })
    await route.continue()
  })
  await phone.getByText('覆盖', { exact: true }).click()
  await onPage(phone, 'pages/story-feed-detail/index').getByText('外婆八十岁了！').waitFor()
  await world.order('clear', {})
  expect(await saved('外婆八十岁了！')).toMatchObject([
    { is_public: false, is_featured: true, media: { image_urls: [] } },
  ])
})

test('a story that was chosen outlives lost answers, and nobody reads a new one that was given up', async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'third')
  await signIn(phone, WRITER)
  const service = await new App(world.backend.apiOrigin).signIn(WRITER)
  const { url } = await service.upload((await photo('red')).buffer)
  const content = '渔船回来了'
  const moment_time = Math.floor(Date.now() / 1000) - 5
  await service.ask('moment/save', draft({ content, moment_time, media: { image_urls: [url], videos: [] } }))
  const find = async (words: string) => {
    const { moments = [] } = await service.ask('moments', { biz: MOMENT_BIZ.PERSONAL })
    return moments.filter((moment) => moment.content!.startsWith(words))
  }
  const visibilities = async () => (await find(content)).map(({ is_public }) => is_public)

  async function publishChosen(cut: 'before' | 'after') {
    await create(phone, '记录文字')
    await editor(phone).getByText('选择故事').click()
    await onPage(phone, 'pages/story-selector/index').getByText(content).last().click()
    await expect.poll(async () => (await tiles(phone)).length).toBe(1)
    await loseSave(cut)
  }
  async function loseSave(cut: 'before' | 'after') {
    await world.order('fault', { path: 'moment/save', times: 1, cut })
    await done(phone)
    await phone.getByText('网络开小差了').waitFor()
  }
  async function giveUp() {
    await editor(phone).getByLabel('返回').click()
    await phone.getByText('不保存', { exact: true }).click()
    await editor(phone).waitFor({ state: 'detached' })
  }

  // A private one may be published by the time that it is given up.
  await create(phone, '记录文字')
  await editor(phone).getByPlaceholder('正文').fill('出海去')
  await loseSave('after')
  const [{ id } = {}] = await find('出海去')
  await service.ask('moment/is_public/update', { id: id!, is_public: true, topic_ids: [] })
  await loseSave('after')
  await giveUp()
  await phone.getByText('内容可能已保存').waitFor()
  expect(await find('出海去')).toMatchObject([{ is_public: true }])

  await phone.getByText(/^\s*发现/).click()
  await publishChosen('before')
  await giveUp()
  await publishChosen('before')
  await done(phone)
  await editor(phone).waitFor({ state: 'detached' })
  expect(await visibilities()).toEqual([true, false])

  await publishChosen('after')
  expect(await visibilities()).toEqual([true, true, false])
  await editor(phone).getByPlaceholder('正文').fill(`${content}！`)
  await loseSave('after')
  // Hiding it fails at first.
  await world.order('fault', { path: 'moment/is_public/update', times: 2, cut: 'before' })
  await giveUp()
  await phone.getByText('内容可能已保存').waitFor()
  await expect.poll(visibilities).toEqual([false, true, false])

  // Without a line it is hidden later.
  await publishChosen('after')
  await world.cutNetwork(phone, true)
  await giveUp()
  await phone.getByText('内容可能已保存').waitFor()
  expect(await visibilities()).toEqual([true, false, true, false])
  await world.cutNetwork(phone, false)
  await expect.poll(visibilities).toEqual([false, false, true, false])
})
