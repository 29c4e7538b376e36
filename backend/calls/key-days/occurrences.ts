/** When a key day happens: once, or again and again by the solar or the lunar calendar. */
import dayjs, { type Dayjs } from 'dayjs'
import {
  DAY_TYPE,
  KEY_DAY_TYPE,
  type KeyDayReminder,
  type KeyDayTimeDisplay,
  RECURRENT,
  TIME_DIRECTION,
  type TimeDirection,
} from '../../../contract/key-days'
import {
  FIRST_NEW_YEAR,
  FIRST_YEAR,
  lunarDayName,
  type LunarMonth,
  lunarMonthName,
  lunarMonths,
  toLunar,
} from '../../../contract/lunar'
import type { StoredKeyDay } from '../../records/records'
import { CHINA_OFFSET, local } from '../local-time'

const DAY = 24 * 3600 * 1000
const WEEK = 7 * DAY

/** Key days are told in local time, and reckoned with as if that were UTC. */
export const readTime = (time: string | number) => dayjs.utc(time)
export const writeTime = (time: Dayjs) => time.format('YYYY-MM-DD HH:mm:ss')
export const dayOf = (time: Dayjs) => time.format('YYYY-MM-DD')
export const clockAt = (seconds: number) => dayjs.utc(writeTime(local(seconds)))
export const todayAt = (seconds: number) => dayjs.utc(dayOf(local(seconds)))

export const REMINDER_TIME = '10:00'
/** When a reminder comes of what begins at `start`. */
export const dueAt = (start: Dayjs, { advance_day = 0, time = REMINDER_TIME }: KeyDayReminder) =>
  readTime(`${dayOf(start.subtract(advance_day, 'day'))} ${time}`)

// A list reckons with every key day of its owner, so all below are plain milliseconds.

const parse = (time: string) => Date.parse(`${time.replace(' ', 'T')}Z`)
const startOfDay = (time: number) => Math.floor(time / DAY) * DAY

const daysBetween = (day: number, time: number) => (startOfDay(time) - day) / DAY

/** The same day in another month, or the last one of a shorter month. */
function addMonths(time: number, months: number): number {
  const date = new Date(time)
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth() + months]
  const lastDay = new Date(Date.UTC(year, month + 1, 0)).getUTCDate()
  return Date.UTC(year, month, Math.min(date.getUTCDate(), lastDay)) + time - startOfDay(time)
}

function monthsBetween(time: number, other: number): number {
  const [one, two] = [new Date(time), new Date(other)]
  return (two.getUTCFullYear() - one.getUTCFullYear()) * 12 + two.getUTCMonth() - one.getUTCMonth()
}

const around = (count: number) => [count - 1, count, count + 1]

const MONTHS_OF_LONGEST_YEAR = 13
const LUNAR_MONTH = 29.530588 * DAY
const FIRST_LUNAR_DAY = Date.parse(FIRST_NEW_YEAR)

/** Every month of the lunar calendar with its first day. */
const lunarCalendar: (LunarMonth & { start: number })[] = []
for (let year = FIRST_YEAR, start = FIRST_LUNAR_DAY; lunarMonths(year).length; year++)
  for (const month of lunarMonths(year)) {
    lunarCalendar.push({ ...month, start })
    start += month.days * DAY
  }

/** The position in the calendar of the month in which a time lies; outside the calendar's years there is nothing. */
function lunarMonthAt(time: number): number {
  const guess = Math.floor((time - FIRST_LUNAR_DAY) / LUNAR_MONTH)
  const found = around(guess).find((position) => {
    const month = lunarCalendar[position]
    return month && month.start <= time && time < month.start + month.days * DAY
  })
  return found ?? -1
}

/** The same day of the lunar months around `middle`, or of one month in the years around it. */
function lunarTimes(first: number, middle: number, isMonthly: boolean): number[] {
  const firstMonth = lunarCalendar[lunarMonthAt(first)]
  const position = lunarMonthAt(middle)
  if (!firstMonth || position < 0) return []
  const reach = isMonthly ? 1 : MONTHS_OF_LONGEST_YEAR
  const sinceDay = first - startOfDay(first)
  const day = Math.floor((first - firstMonth.start) / DAY)
  return lunarCalendar
    .slice(Math.max(position - reach, 0), position + reach + 1)
    .filter((one) => isMonthly || one === firstMonth || (one.month === firstMonth.month && !one.isLeap))
    .map(({ start, days }) => start + Math.min(day, days - 1) * DAY + sinceDay)
}

/** Times before and after `middle` at which something happens that began at `first`. */
function timesAround(first: number, middle: number, { recurrent, day_type }: StoredKeyDay): number[] {
  if (recurrent === RECURRENT.UNKNOWN) return [first]
  if (recurrent === RECURRENT.DAILY || recurrent === RECURRENT.WEEKLY) {
    const step = recurrent === RECURRENT.DAILY ? DAY : WEEK
    return around(Math.floor((middle - first) / step)).map((count) => first + count * step)
  }
  const isMonthly = recurrent === RECURRENT.MONTHLY
  const lunar = day_type === DAY_TYPE.LUNAR ? lunarTimes(first, middle, isMonthly) : []
  // Outside the years of the lunar calendar the solar one has to do.
  if (lunar.length) return lunar
  const step = isMonthly ? 1 : 12
  return around(Math.floor(monthsBetween(first, middle) / step)).map((count) =>
    addMonths(first, count * step),
  )
}

export interface Occurrence {
  /** For `readTime`. */
  at: number
  direction: TimeDirection
  /** Negative when past. What is under way happens today. */
  days: number
}

/**
 * The next time (today counts as ahead, and so does what hasn't ended yet) or the last one. Without a direction the
 * next one, if there is any. Nothing for a key day without a date.
 */
export function occurrenceOf(
  keyDay: StoredKeyDay,
  now: number,
  wanted: TimeDirection = TIME_DIRECTION.UNKNOWN,
): Occurrence | undefined {
  const { start_time, end_time } = keyDay
  if (!start_time) return undefined
  const first = parse(start_time)
  const clock = (now + CHINA_OFFSET) * 1000
  const today = startOfDay(clock)
  const end = end_time ? parse(end_time) : first
  /** What began then ends today. */
  const earliest = today - (startOfDay(end) - startOfDay(first))
  const times = [...new Set([earliest, today])]
    .flatMap((middle) => timesAround(first, Math.max(first, middle), keyDay))
    .filter((time) => time >= first)
    .toSorted((one, other) => one - other)
  // What lasts counts until the end of its last day; but last night's sleep only until it ends, if there is tonight's.
  const isToday = times.some((time) => startOfDay(time) === today)
  const since = isToday ? Math.min(today, clock - (end - first)) : earliest

  const next = times.find((time) => time >= since)
  if (next !== undefined && wanted !== TIME_DIRECTION.PAST)
    return { at: next, direction: TIME_DIRECTION.UPCOMING, days: Math.max(daysBetween(today, next), 0) }
  const last = times.findLast((time) => time < since)
  if (last !== undefined && wanted !== TIME_DIRECTION.UPCOMING)
    return { at: last, direction: TIME_DIRECTION.PAST, days: daysBetween(today, last) }
  return undefined
}

function dateText(time: Dayjs, isLunar: boolean): string {
  const lunar = isLunar ? toLunar(dayOf(time)) : undefined
  if (!lunar) return time.format('YYYY.MM.DD')
  return `农历${lunar.isLeap ? '闰' : ''}${lunarMonthName(lunar.month)}${lunarDayName(lunar.day)}`
}

export function timeDisplay({ type, day_type }: StoredKeyDay, occurrence: Occurrence): KeyDayTimeDisplay {
  const { direction, days } = occurrence
  const at = readTime(occurrence.at)
  const hasTime = type === KEY_DAY_TYPE.SCHEDULE || type === KEY_DAY_TYPE.MOOD
  return {
    date_text: dateText(at, day_type === DAY_TYPE.LUNAR),
    time_text: hasTime ? at.format('HH:mm') : '',
    interval_unit: '天',
    internal_happen: days,
    time_direction: direction,
  }
}
