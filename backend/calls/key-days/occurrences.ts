/** When a key day happens: once, or again and again by the solar or the lunar calendar. */
import dayjs, { type Dayjs } from 'dayjs'
import {
  DAY_TYPE,
  KEY_DAY_TYPE,
  type KeyDayTimeDisplay,
  RECURRENT,
  TIME_DIRECTION,
  type TimeDirection,
} from '../../../contract/key-days'
import { lunarDayName, lunarMonthName, lunarMonths, toLunar, toSolar } from '../../../contract/lunar'
import type { StoredKeyDay } from '../../records/records'
import { local } from '../views'

/** Key days are told in local time, and reckoned with as if that were UTC. */
export const readTime = (text: string) => dayjs.utc(text)
export const writeTime = (time: Dayjs) => time.format('YYYY-MM-DD HH:mm:ss')
export const dayOf = (time: Dayjs) => time.format('YYYY-MM-DD')
export const todayAt = (seconds: number) => dayjs.utc(dayOf(local(seconds)))

const UNITS = {
  [RECURRENT.DAILY]: 'day',
  [RECURRENT.WEEKLY]: 'week',
  [RECURRENT.MONTHLY]: 'month',
  [RECURRENT.YEARLY]: 'year',
} as const

/** The same day of each lunar month, or of one month in each year, over the three years around `day`. */
function lunarTimes(start: Dayjs, day: Dayjs, isMonthly: boolean): Dayjs[] {
  const first = toLunar(dayOf(start))
  const year = toLunar(dayOf(day))?.year
  if (!first || !year) return []
  return [year - 1, year, year + 1]
    .flatMap(lunarMonths)
    .filter(({ month, isLeap }) => isMonthly || (month === first.month && !isLeap))
    .flatMap((month) => toSolar({ ...month, day: first.day }) ?? [])
    .map((day) => dayjs.utc(`${day} ${start.format('HH:mm:ss')}`))
}

/** Times before and after `day` at which the key day happens, in order; never one before its first time. */
function timesAround({ start_time, recurrent, day_type }: StoredKeyDay, day: Dayjs): Dayjs[] {
  const start = readTime(start_time)
  if (!recurrent) return [start]
  const unit = UNITS[recurrent]
  const middle = day.isBefore(start) ? start : day
  const isLunar = day_type === DAY_TYPE.LUNAR && (unit === 'month' || unit === 'year')
  const lunar = isLunar ? lunarTimes(start, middle, unit === 'month') : []
  const nearest = Math.round(middle.diff(start, unit, true))
  // Outside the years of the lunar calendar the solar one has to do.
  const times = lunar.length ? lunar : [-1, 0, 1].map((step) => start.add(nearest + step, unit))
  return times.filter((time) => !time.isBefore(start))
}

export interface Occurrence {
  at: Dayjs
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
  const today = todayAt(now)
  const length = end_time
    ? readTime(end_time).startOf('day').diff(readTime(start_time).startOf('day'), 'day')
    : 0
  const since = today.subtract(length, 'day')
  const times = timesAround(keyDay, since)
  const daysTo = (time: Dayjs) => time.startOf('day').diff(today, 'day')

  const next = times.find((time) => !time.isBefore(since))
  if (next && wanted !== TIME_DIRECTION.PAST)
    return { at: next, direction: TIME_DIRECTION.UPCOMING, days: Math.max(daysTo(next), 0) }
  const last = times.findLast((time) => time.isBefore(since))
  if (last && wanted !== TIME_DIRECTION.UPCOMING)
    return { at: last, direction: TIME_DIRECTION.PAST, days: daysTo(last) }
  return undefined
}

function dateText(time: Dayjs, isLunar: boolean): string {
  const lunar = isLunar ? toLunar(dayOf(time)) : undefined
  if (!lunar) return time.format('YYYY.MM.DD')
  return `农历${lunar.isLeap ? '闰' : ''}${lunarMonthName(lunar.month)}${lunarDayName(lunar.day)}`
}

export function timeDisplay({ type, day_type }: StoredKeyDay, occurrence: Occurrence): KeyDayTimeDisplay {
  const { at, direction, days } = occurrence
  const hasTime = type === KEY_DAY_TYPE.SCHEDULE || type === KEY_DAY_TYPE.MOOD
  return {
    date_text: dateText(at, day_type === DAY_TYPE.LUNAR),
    time_text: hasTime ? at.format('HH:mm') : '',
    interval_unit: '天',
    internal_happen: days,
    time_direction: direction,
  }
}
