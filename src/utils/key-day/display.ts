import { KEY_DAY_AI_STATUS as STATUS, TIME_DIRECTION } from '@contract/key-days'
import dayjs from 'dayjs'
import type { KeyDay } from './records'

const DAY = '天'
const WEEKDAYS = ['星期日', '星期一', '星期二', '星期三', '星期四', '星期五', '星期六']
/** "2026.12.27"; lunar ones are told in words. */
const SOLAR_DAY = /^\d{4}\.\d\d\.\d\d$/
const NEAR_DAYS = ['今天', '明天', '后天']

/** Whole days between two local dates, whatever their times. */
const daysBetween = (from: string, to: string): number =>
  Math.round(dayjs(to).startOf('day').diff(dayjs(from).startOf('day'), 'day', true))

const startDays = ({ start_time }: KeyDay, today: string): number =>
  dayjs(start_time).isValid() && start_time ? daysBetween(today, start_time) : 0

/**
 * How far away a key day is, below 0 if it has passed. The service's count holds; it is from the day of its answer. A
 * day that lasts stays at 0 until its end.
 */
export function getKeyDayDiffDays(keyDay: KeyDay, today: string): number {
  const { time_display, answered_on, end_time } = keyDay
  const { internal_happen, time_direction, interval_unit } = time_display
  if (internal_happen === undefined) return startDays(keyDay, today)
  const count =
    internal_happen > 0 && time_direction === TIME_DIRECTION.PAST ? -internal_happen : internal_happen
  if (interval_unit !== DAY) return count
  const now = count - daysBetween(answered_on, today)
  return count >= 0 && now < 0 && end_time && dayjs(end_time).isAfter(dayjs()) ? 0 : now
}

/** The number of days without its sign. */
export const getKeyDayCountdownDays = (keyDay: KeyDay, today: string): number =>
  Math.round(Math.abs(getKeyDayDiffDays(keyDay, today)))

/** "12月25日 星期五 09:30": the service's words if it has sent some. */
export function keyDayDateText(keyDay: KeyDay, today: string): string {
  const { time_display, start_time } = keyDay
  const { date_text, time_text } = time_display
  if (date_text) return `${date_text} ${time_text}`.trim()
  const start = dayjs(start_time)
  if (!start_time || !start.isValid()) return ''
  const dayWord = NEAR_DAYS[startDays(keyDay, today)] ?? WEEKDAYS[start.day()]
  const time = start.format('HH:mm')
  return `${start.format('MM月DD日')} ${dayWord}${time === '00:00' ? '' : ` ${time}`}`
}

/** Whether it has begun today, or earlier and not ended. */
export function isKeyDayUnderWay(keyDay: KeyDay, today: string): boolean {
  const { start_time, end_time, time_display } = keyDay
  const now = dayjs()
  const isLasting = start_time && end_time && !now.isBefore(start_time) && !now.isAfter(end_time)
  const isToday = getKeyDayDiffDays(keyDay, today) === 0
  // One that recurs begins anew on the day that the service names.
  const { date_text } = time_display
  const start = SOLAR_DAY.test(date_text)
    ? `${date_text.replaceAll('.', '-')} ${dayjs(start_time).format('HH:mm')}`
    : start_time
  return Boolean(isLasting) || (isToday && !now.isBefore(start))
}

/** The service is still reading it, or lacks information. */
export const isKeyDayUnfinished = ({ ai_status }: KeyDay): boolean =>
  ai_status === STATUS.PENDING || ai_status === STATUS.ANALYZING

/** The large card of pinned ones. An unfinished key day has none. */
export const hasPinnedCard = (keyDay: KeyDay): boolean => keyDay.is_pin && !isKeyDayUnfinished(keyDay)
