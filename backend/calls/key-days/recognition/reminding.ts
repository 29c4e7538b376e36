import type { Dayjs } from 'dayjs'
import { type KeyDayReminder, REMINDER_TYPE, type ReminderType } from '../../../../contract/key-days'
import { dueAt, REMINDER_TIME } from '../occurrences'
import type { Sentence } from './sentence'

const WAYS: [string, ReminderType][] = [
  ['短信', REMINDER_TYPE.SMS],
  ['电话', REMINDER_TYPE.PHONE],
  ['闹钟', REMINDER_TYPE.ALARM_CLOCK],
]
export const waysIn = (words = '') => WAYS.filter(([name]) => words.includes(name)).map(([, way]) => way)

/** "闹钟和短信提醒我" */
const ASKED = /(?:请|记得)?[用发打]?(?:(?:短信|电话|闹钟)[和跟加及、]?)*提醒(?:我|一下)*/g

/** What a sentence says of the reminder. */
interface Reminding {
  ways: ReminderType[]
  /** Before the start: either days or minutes. */
  days?: number
  minutes?: number
  /** Something has to be done before the start: "下午5点的飞机，提醒我带护照". */
  isInTheMorning: boolean
}

/** `undefined` when the sentence doesn't speak of one. */
export function remindingIn(sentence: Sentence): Reminding | undefined {
  // "明天3点开会，不用提醒"
  sentence.take(/(?:不[用要]|不需要|别)提醒(?:我|了)*(?!\p{L})/gu)
  const advance = sentence.take(/提前(\d{1,3})个?(天|小时|分钟)(?!半)/g).at(-1)
  const requests = sentence.take(ASKED)
  const [asked] = requests
  if (!advance && !asked) return undefined
  const [before = '', behind = ''] = asked ? asked.input.split(asked[0], 2) : []
  // "下午5点提醒我接孩子" comes at that time.
  const isTimed = /(?:点|[:：]\d)[\d分半钟整]*(?:的时候|左右|准时|帮我|[\s，,])*$/.test(before)
  const isInTheMorning = !isTimed && before !== '' && /^\p{L}/u.test(behind)
  const [, count, unit] = advance ?? []
  return {
    ways: requests.map(([words]) => waysIn(words)).find(({ length }) => length) ?? [],
    isInTheMorning,
    ...(unit === '天' && { days: Number(count) }),
    ...(unit === '小时' && { minutes: Number(count) * 60 }),
    ...(unit === '分钟' && { minutes: Number(count) }),
  }
}

export function minutesBefore(start: Dayjs, minutes: number) {
  const at = start.subtract(minutes, 'minute')
  return { advance_day: start.startOf('day').diff(at.startOf('day'), 'day'), time: at.format('HH:mm') }
}

/** At the start; but in the morning what has to be done before: "下午5点的飞机，提醒我带护照". */
export function reminderFor(start: Dayjs, hasTime: boolean, told: Reminding, clock: Dayjs): KeyDayReminder {
  const reminder_types = told.ways.length ? told.ways : [REMINDER_TYPE.OFFLINE_PUSH]
  if (told.minutes !== undefined) return { ...minutesBefore(start, told.minutes), reminder_types }
  const usual = dueAt(start, {})
  const isUsual =
    told.days !== undefined ||
    !hasTime ||
    (told.isInTheMorning && usual.isBefore(start) && !usual.isBefore(clock))
  return {
    advance_day: told.days ?? 0,
    time: isUsual ? REMINDER_TIME : start.format('HH:mm'),
    reminder_types,
  }
}
