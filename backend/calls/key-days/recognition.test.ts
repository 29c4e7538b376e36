import { expect, it } from 'vitest'
import { newKeyDay } from './key-days'
import { recognise } from './recognition'

/** A Thursday, 10 o'clock in China. */
const NOW = Date.UTC(2026, 0, 15, 2) / 1000

it.each([
  [
    '明天10点开会，提前1小时短信提醒',
    '开会',
    '2026-01-16 10:00:00',
    { reminder: { advance_day: 0, time: '09:00', reminder_types: [3] } },
  ],
  [
    '后天0点30分出发，提前1小时提醒',
    '出发',
    '2026-01-17 00:30:00',
    { reminder: { advance_day: 1, time: '23:30', reminder_types: [1] } },
  ],
  ['爸爸农历八月十五生日', '爸爸生日', '2026-09-25 00:00:00', { type: 1, day_type: 1, recurrent: 4 }],
  ['腊月二十三祭灶', '祭灶', '2026-02-10 00:00:00', { day_type: 1 }],
  ['妈妈的生日是1月12日，提前3天提醒', '妈妈的生日', '2027-01-12 00:00:00', { type: 1, recurrent: 4 }],
  ['结婚纪念日2019年6月1日', '结婚纪念日', '2019-06-01 00:00:00', { type: 2, ai_status: 0 }],
  ['下周三下午三点半和周岩骑车', '和周岩骑车', '2026-01-21 15:30:00', { type: 3 }],
  ['每周三晚上8点跑步，闹钟提醒', '跑步', '2026-01-21 20:00:00', { recurrent: 2 }],
  ['31号还信用卡', '还信用卡', '2026-01-31 00:00:00', {}],
  ['下个月3号还信用卡', '还信用卡', '2026-02-03 00:00:00', { ai_status: 0 }],
  ['上上个月31号交的房租', '交的房租', '2025-11-30 00:00:00', { ai_status: 0 }],
  ['明年5月1日去看海', '去看海', '2027-05-01 00:00:00', { ai_status: 0 }],
  ['明年正月初五拜年', '拜年', '2027-02-10 00:00:00', { day_type: 1, ai_status: 0 }],
  ['上周五看了牙医', '看了牙医', '2026-01-09 00:00:00', { ai_status: 0 }],
  ['下下周三早上周会', '早上周会', '2026-01-28 00:00:00', { ai_status: 0 }],
  ['两周后的周三体检', '两周后的体检', '2026-01-21 00:00:00', { ai_status: 3 }],
  ['5月1号到3号露营', '到3号露营', '2026-05-01 00:00:00', { ai_status: 3 }],
  ['国庆3号回家', '国庆回家', '2026-02-03 00:00:00', { ai_status: 3 }],
  ['过年回家', '回家', '2026-02-17 00:00:00', { ai_status: 3 }],
  ['明天在3号楼开会，改到后天', '在3号楼开会', '2026-01-17 00:00:00', { ai_status: 0 }],
  ['有一点难过', '有一点难过', undefined, { type: 4, ai_status: 2, ask: '是哪一天呢？' }],
])('reads %s', (text, title, start_time, others) => {
  const keyDay = { ...newKeyDay('somebody', NOW), texts: [text] }
  expect(recognise(keyDay, NOW)).toMatchObject({ title, ...(start_time && { start_time }), ...others })
})
