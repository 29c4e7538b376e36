import { afterAll, beforeAll, expect, it } from 'vitest'
import { KEY_DAY_TYPE, RECURRENT, REMINDER_TYPE } from '../../../contract/key-days'
import { lunarMonths, toLunar, toSolar } from '../../../contract/lunar'
import { type App, startTestServices } from '../../test-services'
import { newKeyDay } from './key-days'
import { dayOf, occurrenceOf, readTime, todayAt, writeTime } from './occurrences'
import { sendReminders } from './reminders'

let services: Awaited<ReturnType<typeof startTestServices>>
let app: App
beforeAll(async () => {
  services = await startTestServices()
  app = await services.signedIn('13900000001')
})
afterAll(() => services.close())

it('knows leap months, and a lunar calendar without a gap', () => {
  expect(toLunar('2033-12-22')).toEqual({ year: 2033, month: 11, isLeap: true, day: 1 })
  expect(toLunar('2101-01-29')).toBeUndefined()
  const months = Array.from({ length: 201 }, (_, index) => lunarMonths(1900 + index)).flat()
  let next = Date.UTC(1900, 0, 31)
  for (const { days, ...month } of months) {
    const first = new Date(next).toISOString().slice(0, 10)
    expect([toSolar({ ...month, day: 1 }), toLunar(first)]).toEqual([first, { ...month, day: 1 }])
    next += days * 24 * 3600 * 1000
  }
})

it.each([
  // start, recurrence, lunar, end; today; next time, last time
  ['2020-02-29', 4, 0, undefined, '2026-02-28', '2026-02-28', '2025-02-28'],
  ['2026-01-31', 3, 0, undefined, '2026-03-01', '2026-03-31', '2026-02-28'],
  ['1962-11-03', 4, 1, undefined, '2026-11-16', '2027-11-04', '2026-11-15'],
  ['2026-01-19', 3, 1, undefined, '2026-02-17', '2026-02-17', '2026-01-19'],
  ['2025-07-25', 4, 1, undefined, '2025-07-01', '2025-07-25', undefined],
  ['2030-06-01', 4, 1, undefined, '2026-05-01', '2030-06-01', undefined],
  ['2026-05-01', 1, 0, undefined, '2026-05-01', '2026-05-01', undefined],
  ['2026-05-01', 0, 0, '2026-05-03', '2026-05-03', '2026-05-01', undefined],
  ['2026-05-01', 0, 0, '2026-05-03', '2026-05-04', undefined, '2026-05-01'],
  ['2026-05-01', 1, 0, '2026-05-02', '2026-05-03', '2026-05-03', '2026-05-02'],
  ['2025-11-28', 3, 0, '2025-12-03', '2026-01-01', '2025-12-28', '2025-11-28'],
] as const)(
  'finds when %s happens (%s, %s, until %s) on %s',
  (start, recurrent, day_type, end, today, next, last) => {
    const now = Date.parse(`${today}T20:00:00+08:00`) / 1000
    const keyDay = { ...newKeyDay('somebody', now), recurrent, day_type, start_time: `${start} 09:00:00` }
    const timeIn = (direction: 1 | 2) => {
      const found = occurrenceOf({ ...keyDay, end_time: end && `${end} 09:00:00` }, now, direction)
      return found && dayOf(readTime(found.at))
    }
    expect([timeIn(1), timeIn(2)]).toEqual([next, last])
  },
)

it('keeps a sentence apart until it is read, asks for the day, and takes back what was not confirmed', async () => {
  const titles = async (path: 'key_days/list' | 'key_days/without/confirm') =>
    (await app.ask(path, { is_private: 0 })).key_days!.map(({ title }) => title)

  const { id = '', session_id } = await app.ask('key_day/publish', { text: '和妈妈吃饭', is_private: 0 })
  expect((await app.ask('key_days/info', { id })).key_day?.content).toBe('和妈妈吃饭')
  await services.app().post('/stand-in/settings', { recognition_ms: 0 })
  expect(await app.ask('key_days/info', { id })).toMatchObject({ ask: '是哪一天呢？' })
  expect([await titles('key_days/list'), await titles('key_days/without/confirm')]).toEqual([
    [],
    ['和妈妈吃饭'],
  ])

  await app.ask('key_day/publish', { text: '明天晚上7点', is_private: 0, session_id })
  expect([await titles('key_days/without/confirm'), await titles('key_days/list')]).toEqual([
    [],
    ['和妈妈吃饭'],
  ])

  await app.ask('key_day/category/save', { name: '家人' })
  const category_id = (await app.ask('key_day/categories', {})).categories!.find(({ type }) => !type)!.id
  const extras = { category_id, image_urls: ['http://a.b/c.jpg'] }
  await app.ask('key_day/publish', { text: '带蛋糕', is_private: 0, session_id, ...extras })
  expect((await app.ask('key_days/info', { id })).key_day?.category?.id).toBe(category_id)
  await app.ask('key_day/publish', { text: '带两瓶酒', is_private: 0, session_id })
  const before = (await app.ask('key_days/info', { id })).key_day
  expect([before?.category, before?.image_urls]).toEqual([undefined, []])
  await app.ask('key_day/publish', { text: '改到月底', is_private: 1, session_id })
  expect((await app.ask('key_days/info', { id })).key_day?.ai_status).toBe(3)
  await app.ask('key_day/is_pin/update', { id, is_pin: true })
  expect((await app.ask('key_days/info', { id })).key_day?.is_pin).toBe(false)
  // After a lost answer the app asks again.
  for (let attempt = 0; attempt < 2; attempt++)
    await app.ask('key_day/confirm_or_cancel', { id, is_confirm: false })
  expect((await app.ask('key_days/info', { id })).key_day).toEqual({ ...before, is_private: 1, is_pin: true })
})

it('counts "明天" from the day on which it was said', async () => {
  await services.app().post('/stand-in/settings', { recognition_ms: 0 })
  await services.app().post('/stand-in/clock', { offset: -24 * 3600_000 })
  const { id = '', session_id } = await app.ask('key_day/publish', { text: '明天15点开会', is_private: 0 })
  await services.app().post('/stand-in/clock', { offset: 0 })
  const today = todayAt(Date.now() / 1000)
  for (const [text, hours] of [
    ['改到下午4点', 16],
    ['改到明天', 24 + 16],
  ] as const) {
    await app.ask('key_day/publish', { text, is_private: 0, session_id })
    const { key_day } = await app.ask('key_days/info', { id })
    expect(key_day?.start_time).toBe(writeTime(today.add(hours, 'hour')))
  }
})

it('reminds of a key day as it was, and as it may be, until its owner confirms what was recognised', async () => {
  const start_time = writeTime(todayAt(Date.now() / 1000).add(1, 'day'))
  const reminder = { advance_day: 0, time: '00:00', reminder_types: [REMINDER_TYPE.SMS] }
  const visit = { type: KEY_DAY_TYPE.SCHEDULE, content: '', location: '', start_time, reminder } as const
  const later = {
    start_time: writeTime(readTime(start_time).add(5, 'day')),
    reminder: { ...reminder, reminder_types: [REMINDER_TYPE.ALARM_CLOCK] },
  }
  for (const [title, is_private, text, values] of [
    ['复诊', 0, '改到下周', {}],
    ['约会', 1, '改到下周', {}],
    ['理发', 0, '改到明天，那天没空', later],
    ['密会', 1, '改到明天，那天没空', later],
    // Both versions are due at midnight.
    ['面试', 0, '改到晚上9点', { start_time: start_time.replace('00:', '09:') }],
  ] as const) {
    await app.ask('key_day/update', { id: '', image_urls: [], ...visit, ...values, title, is_private })
    const { session_id } = services.backend.state.keyDays.find((keyDay) => keyDay.title === title)!
    await app.ask('key_day/publish', { text, is_private: 0, session_id })
  }
  expect(await app.ask('search/site/keyword', { keyword: '理发' })).toMatchObject({
    key_days: [{ start_time: later.start_time }],
  })
  const eachDay = { recurrent: RECURRENT.DAILY, reminder: { ...reminder, advance_day: 1 } }
  await app.ask('key_day/update', { id: '', image_urls: [], ...visit, title: '晨跑', ...eachDay })
  await services.app().post('/stand-in/clock', { offset: 36 * 3600_000 })
  sendReminders(services.backend)
  const { keyDays, outbox } = services.backend.state
  const texts = outbox.values().map(({ text }) => text)
  // Another hour of a day that he was reminded of brings no second reminder.
  const { id } = keyDays.find(({ title }) => title === '晨跑')!
  keyDays.change(id, { start_time: start_time.replace('00:', '07:') })
  sendReminders(services.backend)
  expect(outbox.size).toBe(texts.length)
  await services.app().post('/stand-in/clock', { offset: 0 })
  expect(texts.join()).toMatch(
    /复诊：.*私密日程：.*理发（待确认）：.*私密日程（待确认）：.*面试：.* 09:00.*面试（待确认）：.* 21:00/,
  )
  const inTwoDays = todayAt(Date.now() / 1000 + 36 * 3600).add(1, 'day')
  expect(texts.join()).toContain(`晨跑：${inTwoDays.format('M月D日')}`)
})

it('takes a limited number of texts for one key day', async () => {
  const { session_id } = await app.ask('key_day/publish', { text: '吃饭', is_private: 0 })
  const more = { text: '带蛋糕', is_private: 0, session_id } as const
  for (let count = 1; count < 20; count++) await app.ask('key_day/publish', more)
  expect(await app.call('key_day/publish', more)).toMatchObject({ code: 400 })
})
