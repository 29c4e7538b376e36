import type { Dayjs } from 'dayjs'
import { REMINDER_TYPE, type ReminderType } from '../../../../contract/key-days'
import type { Sentence } from './sentence'

const WAYS: Record<string, ReminderType> = {
  短信: REMINDER_TYPE.SMS,
  电话: REMINDER_TYPE.PHONE,
  闹钟: REMINDER_TYPE.ALARM_CLOCK,
}
export const wayOf = (name = ''): ReminderType | undefined => WAYS[name]

/** What a sentence says of the reminder. */
export interface Reminding {
  way?: ReminderType
  /** Before the start: either days or minutes. */
  days?: number
  minutes?: number
  /** "..., 提醒我带护照" */
  isForBefore: boolean
}

/** `undefined` when the sentence doesn't speak of one. */
export function remindingIn(sentence: Sentence): Reminding | undefined {
  const way = wayOf(/(短信|电话|闹钟)提醒/.exec(sentence.unread)?.[1])
  const advance = sentence.take(/提前(\d{1,3})个?(天|小时|分钟)(?!半)/g).at(-1)
  const isAsked = sentence.take(/(?:请|记得)?[用发打]?(?:短信|电话|闹钟)?提醒(?:我|一下)*/g).length > 0
  if (!advance && !isAsked) return undefined
  const isForBefore = /[，,。；;]\s*\0+(?=\p{L})/u.test(sentence.unread)
  const [, amount, unit] = advance ?? []
  if (!unit) return { way, isForBefore }
  const count = Number(amount)
  if (unit === '天') return { way, days: count, isForBefore }
  return { way, minutes: unit === '小时' ? count * 60 : count, isForBefore }
}

export function minutesBefore(start: Dayjs, minutes: number) {
  const at = start.subtract(minutes, 'minute')
  return { advance_day: start.startOf('day').diff(at.startOf('day'), 'day'), time: at.format('HH:mm') }
}
