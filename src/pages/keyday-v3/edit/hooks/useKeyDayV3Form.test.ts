import '@/kit/stand-ins'
import { DAY_TYPE, KEY_DAY_AI_STATUS, KEY_DAY_TYPE, RECURRENT, REMINDER_TYPE } from '@contract/key-days'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { defineComponent, effectScope, nextTick } from 'vue'
import { useKeyDayV3RefreshEvents } from '@/hooks/key-day/useKeyDayV3RefreshEvents'
import { controls } from '@/kit/controls'
import { runPages, service } from '@/testing/pages'
import { readKeyDay } from '@/utils/key-day/records'
import { type KeyDayDetailSync, useKeyDayV3DetailSync } from './useKeyDayV3DetailSync'
import { useKeyDayV3Form } from './useKeyDayV3Form'

const IMAGES = ['https://a/1.jpg', 'https://a/2.jpg']

setActivePinia(createPinia())
const makeForm = () => effectScope().run(useKeyDayV3Form)!
const stored = (fields: object) =>
  readKeyDay({
    ...{ id: 'kd_7', title: ' 体检 ', start_time: '2026-03-05 09:30:00', image_urls: IMAGES },
    ...fields,
  })

test.each([
  ['a schedule without an end ends at its start', { type: 3 }, { end_time: '2026-03-05 09:30:00' }],
  ['a birthday has no end', { type: 1, end_time: '2026-03-06 00:00:00' }, { end_time: undefined }],
  ['no reminder is sent as none', { type: 3 }, { reminder: undefined }],
  [
    'a reminder without a way pushes',
    { type: 3, reminder: { advance_day: 45, time: '08:05' } },
    { reminder: { advance_day: 45, time: '08:05', reminder_types: [REMINDER_TYPE.OFFLINE_PUSH] } },
  ],
])('%s', (_, fields, sent) => {
  const { fillForm, buildUpdateRequest } = makeForm()
  fillForm(stored(fields))
  expect(buildUpdateRequest()).toMatchObject({
    ...{ id: '7', title: '体检', start_time: '2026-03-05 09:30:00', image_urls: IMAGES },
    ...sent,
  })
})

test.each([
  [{ type: 3 }, '2026.03.05 09:30'],
  [{ type: 1 }, '2026.03.05'],
  [{ type: 4, day_type: DAY_TYPE.LUNAR }, '农历2026.正月十七 09:30'],
  [{ type: 1, day_type: DAY_TYPE.LUNAR, start_time: '2025-07-25 00:00:00' }, '农历闰2025.六月初一'],
  [{ type: 1, day_type: DAY_TYPE.LUNAR, start_time: '2150-01-01 00:00:00' }, '2150.01.01'],
])('the date of %o reads %s', (fields, label) => {
  const { fillForm, dateDisplay } = makeForm()
  fillForm(stored(fields))
  expect(dateDisplay.value).toBe(label)
})

test('the reminder wheels stand at a reminder that they do not offer otherwise', () => {
  const { form, fillForm, remindPickerValue, updateReminderFormByPicker, remindDisplay } = makeForm()
  fillForm(stored({ reminder: { advance_day: 45, time: '08:05' } }))
  updateReminderFormByPicker(remindPickerValue.value)
  expect([form.remindDays, remindDisplay.value]).toEqual([45, '提前45天 08:05'])
})

test('types that load late leave alone what the user has chosen', async () => {
  const { form, selectRecurrent, preselectType, selectType } = makeForm()
  selectRecurrent(RECURRENT.MONTHLY)
  preselectType(KEY_DAY_TYPE.BIRTHDAY)
  expect([form.type, form.recurrent]).toEqual([KEY_DAY_TYPE.BIRTHDAY, RECURRENT.MONTHLY])
  selectType(KEY_DAY_TYPE.SCHEDULE)
  form.endDate = '2026-03-06 10:00:00'
  await nextTick()
  selectType(KEY_DAY_TYPE.ANNIVERSARY)
  await nextTick()
  expect([form.recurrent, form.endDate]).toEqual([RECURRENT.YEARLY, ''])
})

test.each([
  [
    'takes over what was changed there alone',
    { title: 'A' },
    { is_private: 1, location: 'B' },
    { title: 'A', is_private: 1, location: 'B' },
  ],
  ['asks before it replaces the same', { title: 'A' }, { title: 'B', is_private: 1 }, undefined],
  ['never parts a date from its calendar', { date: '2026-03-06' }, { day_type: DAY_TYPE.LUNAR }, undefined],
  ['keeps an end with its type', { endDate: '2026-03-06' }, { type: 1, recurrent: 4 }, undefined],
])('a save %s', (_, typed, changed, saved) => {
  const { form, fillForm, takeOver, buildUpdateRequest } = makeForm()
  fillForm(stored({}))
  Object.assign(form, typed)
  expect(takeOver(stored(changed))).toBe(saved !== undefined)
  expect(form).toMatchObject(typed)
  expect(buildUpdateRequest()).toMatchObject(saved ?? { day_type: DAY_TYPE.SOLAR, type: 0, recurrent: 0 })
})

test('a type from another phone still brings its repetition when the user gives up his date after the question', () => {
  const { form, fillForm, takeOver, buildUpdateRequest } = makeForm()
  fillForm(stored({ type: 1, recurrent: 4 }))
  const { date } = form
  const changed = stored({ type: 3, recurrent: 0 })
  form.date = '2026-03-06'
  expect(takeOver(changed)).toBe(false)
  form.date = date
  expect(takeOver(changed)).toBe(true)
  expect(buildUpdateRequest()).toMatchObject({ type: 3, recurrent: 0 })
})

test('a repetition from another phone follows its type, also after a save without an answer', () => {
  const { fillForm, takeOver, selectType, noteSent, buildUpdateRequest } = makeForm()
  fillForm(stored({ type: 1, recurrent: 4 }))
  selectType(2)
  noteSent()
  const changed = stored({ type: 3, recurrent: 0 })
  expect(takeOver(changed)).toBe(false)
  selectType(1)
  expect(takeOver(changed)).toBe(true)
  expect(buildUpdateRequest()).toMatchObject({ type: 3, recurrent: 0 })
})

test('images that were removed on another phone stay away, also if they came from here without an answer', () => {
  const { form, fillForm, takeOver, noteSent, buildUpdateRequest } = makeForm()
  const [second, here, there] = [IMAGES[1]!, 'https://a/here.jpg', 'https://a/there.jpg']
  fillForm(stored({}))
  form.images = [...form.images, { id: 'here', url: here, type: 'image' }]
  expect(takeOver(stored({ image_urls: [second, there] }))).toBe(true)
  expect(buildUpdateRequest().image_urls).toEqual([second, here, there])
  form.title = 'A'
  noteSent()
  expect(takeOver(stored({ title: 'A', image_urls: [there] }))).toBe(true)
  expect(buildUpdateRequest().image_urls).toEqual([there])
})

test('what another phone takes back after a lost answer does not return', () => {
  const { form, fillForm, takeOver, noteSent, buildUpdateRequest } = makeForm()
  const before = { title: 'A', location: 'B', image_urls: [] }
  fillForm(stored({ ...before, title: 'C' }))
  form.title = 'A'
  noteSent()
  for (const changed of [{ location: 'D', image_urls: IMAGES }, {}]) {
    expect(takeOver(stored({ ...before, ...changed }))).toBe(true)
    expect(buildUpdateRequest()).toMatchObject({ ...before, ...changed })
  }
})

async function openDetail(keyDay: ReturnType<typeof makeForm>): Promise<KeyDayDetailSync> {
  let detail!: KeyDayDetailSync
  const host = defineComponent(() => {
    detail = useKeyDayV3DetailSync(keyDay, useKeyDayV3RefreshEvents(keyDay))
    return () => undefined
  })
  await runPages({ host }, ['host'])
  return detail
}

test('a key day that becomes private while the user is asked about overwriting stays private', async () => {
  const keyDay = makeForm()
  const detail = await openDetail(keyDay)
  keyDay.fillForm(stored({}))
  keyDay.form.title = 'A'
  const title = 'B'
  const answers = [stored({ title }), stored({ title, location: 'C', is_private: 1 })]
  service.answers = { info: () => ({ key_day: answers.shift() }) }
  controls.set('dialogs.showModal', { answer: { confirm: true } })
  expect(await detail.joinStored()).toBe(true)
  expect(keyDay.buildUpdateRequest()).toMatchObject({ title: 'A', location: 'C', is_private: 1 })
})

test('a sentence that could not be read leaves the form as it was', async () => {
  const keyDay = makeForm()
  const detail = await openDetail(keyDay)
  const typed = { dayType: DAY_TYPE.LUNAR, date: '2026-03-05', remindDays: 3, content: 'A', aiText: '？' }
  Object.assign(keyDay.form, typed)
  service.answers = { info: { key_day: stored({ content: '？', ai_status: KEY_DAY_AI_STATUS.FAILED }) } }
  detail.followRecognition('7')
  await expect.poll(() => keyDay.form.id).toBe('7')
  expect(keyDay.form).toMatchObject(typed)
})

test.each([
  [
    'without a date keeps the chosen one, in its calendar',
    { type: 1, start_time: '' },
    { date: '2026-12-25', dayType: DAY_TYPE.LUNAR },
  ],
  ['with a date takes away the old end', { type: 3 }, { date: '2026-03-05 09:30:00', endDate: '' }],
  ['adds to notes that are not saved yet', { content: '带病历' }, { content: '挂号\n带病历' }],
  ['leaves the place that was changed before', { location: '三楼' }, { location: '二楼' }],
])('a sentence %s', (_, recognised, expected) => {
  const { form, fillForm } = makeForm()
  fillForm(stored({ location: '三楼' }))
  Object.assign(form, {
    location: '二楼',
    type: 1,
    dayType: DAY_TYPE.LUNAR,
    date: '2026-12-25',
    endDate: '2026-12-26',
    content: '挂号',
  })
  fillForm(stored(recognised), { keepTyped: true })
  expect(form).toMatchObject(expected)
})
