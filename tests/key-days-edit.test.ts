import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { App } from '../backend/test-services'
import { DAY_TYPE, KEY_DAY_TYPE, RECURRENT, REMINDER_TYPE } from '../contract/key-days'
import { finger } from './finger'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from './world'

const ROUTE = 'pages/keyday-v3/edit/index'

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

const pages = () => onPage(phone, ROUTE)
/** The one on top. */
const page = () => pages().last()
async function open(query: string): Promise<void> {
  const opened = await pages().count()
  await control(phone, 'raise', 'openPage', `/${ROUTE}?${query}`)
  await expect.poll(() => pages().count()).toBe(opened + 1)
}
const save = () => page().getByLabel('保存').click()
const choose = async (row: string, ...taps: string[]) => {
  await page().getByText(row, { exact: true }).click()
  const picker = onPage(phone, 'pages/common/picker')
  for (const text of [...taps, '确定']) await picker.getByText(text, { exact: true }).click()
  await picker.waitFor({ state: 'detached' })
}
const storedUnder = async (title: string) => {
  const { key_days } = await other.ask('key_days/list', { is_private: 0, limit: 100 })
  return key_days!.filter((keyDay) => keyDay.title === title)
}

test('a lunar birthday with a photo and an alarm is stored once, though the first answer was lost', async () => {
  await open('categorySource=all')
  await page().getByText('设置分类').waitFor()
  await save()
  await phone.getByText('请输入标题').waitFor()
  await page().getByPlaceholder('请输入生日名称').fill('外婆生日')
  await choose('时间', '农历')
  await page()
    .getByText(/^农历\d{4}\./)
    .waitFor()
  await choose('提醒时间', '当日')
  await page().getByText('闹钟提醒').click()
  const chooser = phone.waitForEvent('filechooser')
  await page().getByLabel('添加图片').click()
  await phone.getByText('从相册选择').click()
  await (await chooser).setFiles(['public/static/splash.png', 'public/static/logo.png'])
  const remove = page().getByLabel('删除')
  await expect.poll(() => remove.count()).toBe(2)
  await remove.first().dblclick()
  expect(await remove.count()).toBe(1)
  await expect.poll(() => page().locator('.tile .mask').count()).toBe(0)
  // A tap on the middle of the photo opens it.
  const { touch } = await finger(phone)
  await touch(page().locator('.tile').first())
  await phone.locator('.van-image-preview__image').waitFor()
  await control(phone, 'raise', 'pressBack')
  await phone.locator('.van-image-preview__image').waitFor({ state: 'hidden' })

  await world.order('fault', { path: 'key_day/update', times: 0, cut: 'after' })
  await save()
  await phone.getByText('网络开小差了').waitFor()
  await world.order('clear', {})
  await save()
  await phone.getByText('保存成功').waitFor()
  await expect.poll(() => pages().count()).toBe(0)

  const stored = await storedUnder('外婆生日')
  expect(stored).toHaveLength(1)
  expect(stored[0]).toMatchObject({
    type: KEY_DAY_TYPE.BIRTHDAY,
    day_type: DAY_TYPE.LUNAR,
    start_time: expect.stringMatching(/ 00:00:00$/) as string,
    recurrent: RECURRENT.YEARLY,
    reminder: {
      advance_day: 0,
      time: '10:00',
      reminder_types: [REMINDER_TYPE.OFFLINE_PUSH, REMINDER_TYPE.ALARM_CLOCK],
    },
    image_urls: [expect.stringMatching(/^http/)],
  })
  const calendar = await phone.evaluate(() => localStorage.getItem('mivra-calendar'))
  expect(calendar).toContain('外婆生日')
  expect(calendar).toContain('FREQ=YEARLY')
})

test('a key day that could not be loaded is not saved as a new one; edits outlive a refresh, also those of another phone', async () => {
  const [{ id, image_urls }] = (await storedUnder('外婆生日')) as [{ id: string; image_urls: string[] }]
  await world.cutNetwork(phone, true)
  await open(`id=kd_${id}`)
  await page().getByText('获取详情失败，点击重试').waitFor()
  await save()
  await phone.getByText('获取详情失败', { exact: true }).waitFor()
  await world.cutNetwork(phone, false)

  const note = page().getByPlaceholder('备注(选填)')
  await note.fill('准备长寿面')
  await note.click()
  await control(phone, 'raise', 'keyboard', 500)
  const topOf = async (part: Locator) => (await part.boundingBox())!.y
  await expect.poll(() => topOf(note)).toBeLessThan(844 - 500)
  expect(await topOf(page().getByLabel('保存')), 'the title bar stays').toBeGreaterThanOrEqual(0)
  await control(phone, 'raise', 'keyboard', 0)
  await open(`id=${id}`)
  await expect.poll(() => pages().count()).toBe(2)
  await page().getByPlaceholder('请输入生日名称').fill('外婆八十大寿')
  await save()
  await expect.poll(() => pages().count()).toBe(1)
  await expect.poll(() => page().getByPlaceholder('请输入生日名称').inputValue()).toBe('外婆八十大寿')
  await other.ask('key_day/is_private/update', { id, is_private: 1 })
  await save()
  await expect.poll(() => pages().count()).toBe(0)
  const { key_day } = await other.ask('key_days/info', { id })
  expect(key_day).toMatchObject({ title: '外婆八十大寿', content: '准备长寿面', image_urls, is_private: 1 })
  expect(await storedUnder('外婆生日')).toEqual([])
})

test('a sentence fills in the form; the answer to its question changes the same key day', async () => {
  await open('')
  const sentence = page().getByLabel('智能识别内容')
  const recognise = async (text: string) => {
    await sentence.fill(text)
    await page().getByText('智能识别', { exact: true }).click()
    await page().getByText('智能分析中，也可放心退出...').waitFor()
    await page().getByText('智能分析中，也可放心退出...').waitFor({ state: 'detached' })
  }
  await recognise('和老同学聚餐')
  await page().getByPlaceholder('是哪一天呢？').waitFor()
  expect(await page().getByPlaceholder('备注(选填)').inputValue()).toBe('')
  await recognise('明天18点')
  await page()
    .getByText(/^\d{4}\.\d\d\.\d\d 18:00$/)
    .waitFor()
  const { key_days } = await other.ask('key_days/without/confirm', { is_private: 0 })
  expect(key_days!.filter(({ title }) => title?.includes('聚餐'))).toEqual([])
  expect(await storedUnder('和老同学聚餐')).toHaveLength(1)

  await page().getByText('删除日程').click()
  await phone.getByText('确定删除').click()
  await phone.getByText('删除成功').waitFor()
  expect(await storedUnder('和老同学聚餐')).toEqual([])
  await expect.poll(() => pages().count()).toBe(0)
})

test('a spoken sentence is recognised with its last words, though they come late', async () => {
  await control(phone, 'set', 'speech', { answer: '后天9点' })
  await control(phone, 'set', 'Uni-Asr.finishTalking', { silent: true })
  await open('')
  const sentence = page().getByLabel('智能识别内容')
  await sentence.fill('全家')
  await page().getByText('语音输入').click()
  await expect.poll(() => sentence.inputValue()).toBe('全家后天9点')
  await page().getByText('智能识别', { exact: true }).click()
  await control(phone, 'raise', 'nativeEvent', {
    name: 'onAsrEvent',
    payload: { typeName: 'final_result', data: { result: [{ text: '后天9点体检' }] } },
  })
  await expect.poll(() => page().getByPlaceholder('请输入日程名称').inputValue()).toContain('体检')
})

test('the alarm waits for its permission, follows a date that the service reads later, and goes with the key day', async () => {
  const readCalendar = () => phone.evaluate(() => localStorage.getItem('mivra-calendar') ?? '')
  await other.ask('key_day/update', {
    ...{ id: '', type: KEY_DAY_TYPE.SCHEDULE, title: '取新车', start_time: '2099-01-15 10:00:00' },
    reminder: { advance_day: 0, time: '09:00', reminder_types: [REMINDER_TYPE.OFFLINE_PUSH] },
  })
  const [keyDay] = await storedUnder('取新车')
  const opened = await pages().count()
  await open(`id=${keyDay!.id}`)
  await page().getByText('闹钟提醒').click()
  await control(phone, 'set', 'permissions.calendar', { answer: 'blocked' })
  await save()
  await phone.getByText('去设置').click()
  await expect.poll(() => pages().count()).toBe(opened)
  expect(await readCalendar()).not.toContain('取新车')
  await control(phone, 'reset', 'permissions.calendar')
  await phone.getByLabel('返回').last().click()
  await expect.poll(readCalendar, { timeout: 10_000 }).toContain('取新车')
  const before = await readCalendar()

  await open(`id=${keyDay!.id}`)
  await page().getByLabel('智能识别内容').fill('改到2099年1月20日')
  await page().getByText('智能识别', { exact: true }).click()
  await page().getByText('智能分析中，也可放心退出...').waitFor()
  await control(phone, 'raise', 'pressBack')
  await expect.poll(readCalendar, { timeout: 15_000 }).not.toBe(before)
  const ringsOn = (day: number) => String(new Date(2099, 0, day, 9).getTime())
  expect(await readCalendar()).toContain(ringsOn(20))

  const title = page().getByPlaceholder('请输入日程名称')
  const reopen = async () => {
    await open(`id=${keyDay!.id}`)
    await expect.poll(() => title.inputValue()).toBe('取新车')
  }
  // It also follows a change whose answer is lost.
  await reopen()
  await choose('提醒时间', '提前1天')
  await world.order('fault', { path: 'key_day/update', times: 1, cut: 'after' })
  await save()
  await phone.getByText('网络开小差了').waitFor()
  await control(phone, 'raise', 'pressBack')
  await expect.poll(() => pages().count()).toBe(opened)
  await expect.poll(readCalendar).toContain(ringsOn(19))

  // Deleted on another phone and saved here as a new one, it rings once.
  await reopen()
  await other.ask('key_day/delete', { id: keyDay!.id! })
  await title.fill('去取车')
  await save()
  await phone.getByText('确定', { exact: true }).click()
  await expect.poll(readCalendar).toContain('去取车')
  expect(await readCalendar()).not.toContain('取新车')

  const [saved] = await storedUnder('去取车')
  await control(phone, 'raise', 'openPage', `/pages/keyday-v3/detail/index?id=${saved!.id}`)
  const detail = onPage(phone, 'pages/keyday-v3/detail/index')
  await detail.getByText('删除', { exact: true }).click()
  await phone.getByText('确定删除').click()
  await detail.waitFor({ state: 'detached' })
  expect(await readCalendar()).not.toContain('去取车')
})
