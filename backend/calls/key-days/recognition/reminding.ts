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
  /** Something has to be done before the start: "下午5点的飞机，提醒我带护照". */
  isInTheMorning: boolean
}

/** `undefined` when the sentence doesn't speak of one. */
export function remindingIn(sentence: Sentence): Reminding | undefined {
  const way = wayOf(/(短信|电话|闹钟)提醒/.exec(sentence.unread)?.[1])
  const advance = sentence.take(/提前(\d{1,3})个?(天|小时|分钟)(?!半)/g).at(-1)
  const [asked] = sentence.take(/(?:请|记得)?[用发打]?(?:短信|电话|闹钟)?提醒(?:我|一下)*/g)
  if (!advance && !asked) return undefined
  const [before = '', behind = ''] = asked ? asked.input.split(asked[0], 2) : []
  // "下午5点提醒我接孩子" comes at that time.
  const isTimed = /(?:点(?:\d{1,2}分?|半|钟|整)?|[:：]\d\d)(?:的时候|左右|准时|帮我|[\s，,])*$/.test(before)
  const isInTheMorning = !isTimed && before !== '' && /^\p{L}/u.test(behind)
  const [, amount, unit] = advance ?? []
  if (!unit) return { way, isInTheMorning }
  const count = Number(amount)
  if (unit === '天') return { way, days: count, isInTheMorning }
  return { way, minutes: unit === '小时' ? count * 60 : count, isInTheMorning }
}

export function minutesBefore(start: Dayjs, minutes: number) {
  const at = start.subtract(minutes, 'minute')
  return { advance_day: start.startOf('day').diff(at.startOf('day'), 'day'), time: at.format('HH:mm') }
}
