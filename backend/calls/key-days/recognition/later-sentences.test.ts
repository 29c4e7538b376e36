import { expect, it } from 'vitest'
import type { ReminderType } from '../../../../contract/key-days'
import type { StoredKeyDay } from '../../../records/records'
import { newKeyDay } from '../key-days'
import { recognise } from './recognise'

const reminded = (advance_day: number, time: string, ...reminder_types: ReminderType[]) => ({
  reminder: { advance_day, time, reminder_types },
})

/** A Thursday, 11 o'clock in China. */
const NOW = Date.UTC(2026, 0, 15, 3) / 1000

const birthday: StoredKeyDay = {
  ...newKeyDay('somebody', NOW),
  ...{ type: 1, title: '外婆生日', content: '长寿面', recurrent: 4 },
  ...{ day_type: 1, start_time: '1950-09-26 00:00:00', ...reminded(1, '10:00', 1, 2) },
}
const dentist: StoredKeyDay = {
  ...newKeyDay('somebody', NOW),
  ...{ type: 3, title: '看牙医', content: '', location: '口腔医院', ...reminded(0, '10:00', 1) },
  start_time: '2026-02-02 15:00:00',
}

const withoutReminder = { ...dentist, reminder: undefined }
const startingAt = (start_time: string) => ({ ...withoutReminder, start_time })

const hear = (text: string, before: StoredKeyDay) => {
  const asked = { ...before, before, texts: [text], said_at: [NOW] }
  const { is_reminder_said: _, ...heard } = { ...asked, ...recognise(asked, NOW) }
  return [asked, heard] as const
}

it.each([
  ['加一个短信提醒', birthday, reminded(1, '10:00', 1, 2, 3)],
  ['设个闹钟', dentist, reminded(0, '10:00', 1, 2)],
  ['提前3天晚上8点提醒我', withoutReminder, reminded(3, '20:00', 1)],
  // What is close to the start moves with it.
  [
    '改到4点',
    { ...dentist, end_time: '2026-02-02 16:00:00' },
    { start_time: '2026-02-02 16:00:00', end_time: '2026-02-02 17:00:00' },
  ],
  ['改到明天下午4点', dentist, { start_time: '2026-01-16 16:00:00' }],
  ['设个闹钟', { ...dentist, ...reminded(-1, '10:00', 1) }, reminded(0, '15:00', 2)],
  ['提醒我带红包', withoutReminder, { content: '提醒我带红包', ...reminded(0, '10:00', 1) }],
  [
    '时间改成4点吧',
    { ...dentist, ...reminded(0, '14:30', 2) },
    { start_time: '2026-02-02 16:00:00', ...reminded(0, '15:30', 2) },
  ],
  // Mere notes.
  ['带病历，给妈妈打个电话', dentist, { content: '带病历，给妈妈打个电话' }],
  ['中山路18号', dentist, { content: '中山路18号' }],
  ['带手机，闹钟，充电器', dentist, { content: '带手机，闹钟，充电器' }],
  ['带身份证', { ...dentist, ...reminded(0, '16:00', 1) }, { content: '带身份证' }],
])('carries out "%s" at once', (text, before, changes) => {
  const [asked, heard] = hear(text, before)
  expect(heard).toEqual({ ...asked, ...changes, ai_status: 0 })
})

it.each([
  // Of the reminder only that changes which is spoken of.
  ['改成短信提醒', birthday, reminded(1, '10:00', 3)],
  ['提前3天晚上8点提醒', birthday, reminded(3, '20:00', 1, 2)],
  ['不要闹钟了', birthday, reminded(1, '10:00', 1)],
  ['不要闹钟，发短信就行', birthday, reminded(1, '10:00', 1, 3)],
  ['不用提醒我了', birthday, { reminder: undefined }],
  ['2点半提醒我', dentist, reminded(0, '14:30', 1)],
  ['周日晚上8点提醒我', dentist, reminded(1, '20:00', 1)],
  ['提前一天提醒我，晚上8点', dentist, reminded(1, '20:00', 1)],
  ['9月20日提醒我', birthday, reminded(5, '10:00', 1, 2)],
  ['改到5点，4点短信提醒我', dentist, { start_time: '2026-02-02 17:00:00', ...reminded(0, '16:00', 1, 3) }],
  ['改到1月10日', dentist, { start_time: '2027-01-10 15:00:00' }],
  ['改到明天', { ...dentist, ...reminded(1, '10:00', 1) }, { start_time: '2026-01-16 15:00:00' }],
  ['改到8点', withoutReminder, { start_time: '2026-02-02 08:00:00' }],
  ['改到明天4点', dentist, { start_time: '2026-01-16 16:00:00' }],
  ['改到上午11点', dentist, { start_time: '2026-02-02 11:00:00' }],
  ['改到早上8点', startingAt('2026-02-02 00:00:00'), { start_time: '2026-02-02 08:00:00' }],
  [
    '改到下午4点',
    { ...dentist, end_time: '2026-02-04 20:00:00' },
    { start_time: '2026-02-02 16:00:00', end_time: '2026-02-04 21:00:00' },
  ],
  ['推迟到1月30日', dentist, { start_time: '2026-01-30 15:00:00' }],
  ['改到晚上12点', startingAt('2026-02-02 22:00:00'), { start_time: '2026-02-03 00:00:00' }],
  ['改到晚上11点', startingAt('2026-02-14 00:30:00'), { start_time: '2026-02-14 23:00:00' }],
  ['改到5月3日', startingAt('2027-05-01 11:00:00'), { start_time: '2026-05-03 11:00:00' }],
  ['改到今天早上8点', withoutReminder, { start_time: '2026-01-15 08:00:00' }],
  ['改到2月30日', dentist, { start_time: '2026-02-28 15:00:00' }],
  ['改成8点提醒我', withoutReminder, reminded(0, '08:00', 1)],
  [
    '当天提醒我',
    { ...dentist, ...reminded(1, '20:00', 1) },
    { ask: '提醒不能晚于开始时间，什么时候提醒呢？' },
  ],
  ['提前1小时', withoutReminder, reminded(0, '14:00', 1)],
  ['提前30天提醒我', withoutReminder, reminded(30, '10:00', 1)],
  ['明天电话提醒我', { ...withoutReminder, recurrent: 1 }, reminded(17, '15:00', 4)],
  ['提前3天提醒我，提前一天提醒我', withoutReminder, reminded(1, '10:00', 1)],
  ['加个闹钟，算了', dentist, { content: '加个闹钟，算了', ...reminded(0, '10:00', 1, 2) }],
  ['提醒就算了', withoutReminder, { content: '提醒就算了', ...reminded(0, '10:00', 1) }],
  ['结束后提醒我吃药', withoutReminder, { content: '结束后提醒我吃药', ...reminded(0, '10:00', 1) }],
  ['下午提醒我吃药', dentist, { content: '下午提醒我吃药' }],
  ['改到晚上8点', { ...dentist, recurrent: 1 }, { start_time: '2026-02-02 20:00:00' }],
  ['改到4点，3点医生有手术', dentist, { content: '3点医生有手术' }],
  ['不对，是20号', dentist, { start_time: '2026-02-20 15:00:00' }],
  ['提前到30号', dentist, { start_time: '2026-01-30 15:00:00' }],
  ['改到9月27日', birthday, { start_time: '1950-11-06 00:00:00', day_type: 1 }],
  ['每周，不对，改成每年', dentist, { recurrent: 4 }],
  ['4点前要离开', dentist, { start_time: '2026-02-02 16:00:00', content: '4点前要离开' }],
  ['开了药，每天一次', dentist, { content: '开了药，每天一次', recurrent: 1 }],
  ['和小王吃饭', { ...dentist, title: '日程' }, { title: '和小王吃饭' }],
  // What can't be carried out.
  ['提前一点到', dentist, { content: '提前一点到' }],
  ['取消看牙医', dentist, { content: '取消看牙医' }],
  ['明天不用提醒我', dentist, { content: '明天不用提醒我' }],
] satisfies [string, StoredKeyDay, Partial<StoredKeyDay>][])('asks about "%s"', (text, before, changes) => {
  const [asked, heard] = hear(text, before)
  expect(heard).toEqual({ ...asked, ...changes, ai_status: 3 })
})

it.each([
  ['2月3日提醒我拿药', '2月1日', reminded(1, '10:00', 1)],
  ['晚上8点提醒我', '2点', reminded(0, '14:00', 1)],
  ['改到上午9点', '前一天晚上8点', reminded(1, '20:00', 1)],
  ['晚上8点提醒我', '谢谢', { ...reminded(0, '10:00', 1), ask: expect.any(String) }],
  ['晚上8点提醒我', '不要提醒了', { reminder: undefined }],
  ['改到上午9点', '改回下午3点', { start_time: dentist.start_time }],
])('asks when else it can remind after "%s", and takes "%s" for the answer', (late, answer, expected) => {
  const asked = { ...dentist, before: dentist, texts: [late], said_at: [NOW, NOW] }
  expect(recognise(asked, NOW)).toMatchObject({ ai_status: 3, ask: expect.stringContaining('提醒') })
  const answered = recognise({ ...asked, texts: [late, answer] }, NOW)
  expect(answered).toMatchObject({ ai_status: 3, ask: undefined, ...expected })
})

it.each([
  ['前一天晚上8点提醒我', '改成晚上9点'],
  ['加个短信', '改成2点半'],
])('asks whether "%s", then "%s", is meant for the reminder', (reminding, order) => {
  let keyDay: StoredKeyDay = withoutReminder
  for (const text of [reminding, '谢谢', order]) {
    const texts = [...keyDay.texts, text]
    const asked = { ...keyDay, before: keyDay, texts, said_at: texts.map(() => NOW) }
    keyDay = { ...asked, ...recognise(asked, NOW) }
    expect(keyDay.ai_status).toBe(text === order ? 3 : 0)
  }
})
