/*
 * Pins the clock and checks what the key-day helpers make of it: the signed day count, the date
 * text and whether a day is under way. Each case sends a partial answer through readKeyDay, which
 * fills in defaults such as the unit 天, before the helper sees it. Only Date is faked, and each
 * test gives the real clock back at its end.
 */
import dayjs from 'dayjs'
import { expect, test, vi } from 'vitest'
import { dayInChina } from '../china-time'
import { getKeyDayDiffDays, isKeyDayUnderWay, keyDayDateText } from './display'
import { readKeyDay } from './records'

const NOW = '2026-03-08 12:00:00'

// A count of 12 answered on 5 March has lost three days by the 8th, hence 9. A count of 1 becomes
// 1 - 3 = -2, unless an end that is still ahead holds it at 0. Only 天 is counted down, so 2 周
// stays 2.
test.each([
  ['the count of the service', { time_display: { internal_happen: '12' } }, 12],
  ['a past count, whatever its sign', { time_display: { internal_happen: 5, time_direction: 2 } }, -5],
  ['a count from three days ago', { time_display: { internal_happen: 12 }, answered_on: '2026-03-05' }, 9],
  ['one that passed meanwhile', { time_display: { internal_happen: 1 }, answered_on: '2026-03-05' }, -2],
  [
    'one that still lasts',
    { time_display: { internal_happen: 1 }, answered_on: '2026-03-05', end_time: '2026-03-09 00:00:00' },
    0,
  ],
  [
    'another unit',
    { time_display: { internal_happen: 2, interval_unit: '周' }, answered_on: '2026-03-05' },
    2,
  ],
  ['a date without a count', { start_time: '2026-03-09 00:30:00' }, 1],
  ['nothing', { time_display: { internal_happen: null } }, 0],
])('the days until a key day with %s', (_, keyDay, expected) => {
  vi.useFakeTimers({ now: dayjs(NOW).valueOf(), toFake: ['Date'] })
  // The default date stands before the spread, so a case with its own answered_on replaces it.
  expect(getKeyDayDiffDays(readKeyDay({ answered_on: '2026-03-08', ...keyDay }), '2026-03-08')).toBe(expected)
  vi.useRealTimers()
})

test('west of China, where it is still yesterday, the count changes with that of the service', () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 8, 20), toFake: ['Date'] })
  // Must run after the clock is set: without answered_on, the reader takes China's date of this
  // moment.
  const keyDay = readKeyDay({ time_display: { internal_happen: 3 } })
  expect(dayInChina()).toBe('2026-03-09')
  // 18:00 in China, still the 9th, so no day is subtracted.
  vi.setSystemTime(Date.UTC(2026, 2, 9, 10))
  expect(getKeyDayDiffDays(keyDay, dayInChina())).toBe(3)
  vi.useRealTimers()
})

test('the date is told in the words of the service, or by the day of the week', () => {
  vi.useFakeTimers({ now: dayjs(NOW).valueOf(), toFake: ['Date'] })
  const textOf = (keyDay: object) => keyDayDateText(readKeyDay(keyDay), '2026-03-08')
  expect(textOf({ time_display: { date_text: '农历二月初二' } })).toBe('农历二月初二')
  expect(textOf({ start_time: '2026-03-09 09:30:00' })).toBe('03月09日 明天 09:30')
  expect(textOf({ start_time: '2026-03-14' })).toBe('03月14日 星期六')
  expect(textOf({ start_time: 'soon' })).toBe('')
  // The end equals the pinned time, which still counts as under way.
  const lasting = { start_time: '2026-03-07 10:00:00', end_time: '2026-03-08 12:00:00' }
  expect(
    isKeyDayUnderWay(readKeyDay({ ...lasting, time_display: { internal_happen: -1 } }), '2026-03-08'),
  ).toBe(true)
  vi.useRealTimers()
})
