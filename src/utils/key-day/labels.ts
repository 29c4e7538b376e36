/*
 * Pairs the contract's values for recurrence and reminders with their Chinese labels, and words a
 * number of advance days or a date. Dates come in as Gregorian strings; the lunar form is worked
 * out only for the label.
 */
import { DAY_TYPE, type DayType, RECURRENT, REMINDER_TYPE } from '@contract/key-days'
import { lunarDayName, lunarMonthName, toLunar } from '@contract/lunar'
import dayjs from 'dayjs'

export const RECURRENTS = [
  { value: RECURRENT.UNKNOWN, label: '一次性活动' },
  { value: RECURRENT.DAILY, label: '每天' },
  { value: RECURRENT.WEEKLY, label: '每周' },
  { value: RECURRENT.MONTHLY, label: '每月' },
  { value: RECURRENT.YEARLY, label: '每年' },
]

export const REMINDER_TYPES = [
  { value: REMINDER_TYPE.OFFLINE_PUSH, label: '离线推送' },
  { value: REMINDER_TYPE.ALARM_CLOCK, label: '闹钟提醒' },
  { value: REMINDER_TYPE.SMS, label: '短信提醒' },
  { value: REMINDER_TYPE.PHONE, label: '电话提醒' },
]

/**
 * Lies below 0 because 0 already means the day itself. With this value toUpdateRequest sends no
 * reminder.
 */
export const NO_REMINDER = -1

export function advanceLabel(days: number): string {
  if (days === NO_REMINDER) return '不提醒'
  return days === 0 ? '当日' : `提前${days}天`
}

/** "2026.03.05 09:30" or "农历2026.正月十七 09:30"; '' for no date. */
export function dateLabel(
  date: string,
  { dayType, hasTime }: { dayType: DayType; hasTime: boolean },
): string {
  const moment = dayjs(date)
  if (!date || !moment.isValid()) return ''
  // If this stays undefined, the label falls back to the Gregorian form without 农历.
  const lunar = dayType === DAY_TYPE.LUNAR ? toLunar(moment.format('YYYY-MM-DD')) : undefined
  const day = lunar
    ? `农历${lunar.isLeap ? '闰' : ''}${lunar.year}.${lunarMonthName(lunar.month)}${lunarDayName(lunar.day)}`
    : moment.format('YYYY.MM.DD')
  return hasTime ? `${day} ${moment.format('HH:mm')}` : day
}
