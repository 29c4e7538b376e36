/** The played assistant that turns a sentence into a key day: "明天10点开会，提前1小时短信提醒". */
import type { Dayjs } from 'dayjs'
import {
  DAY_TYPE,
  KEY_DAY_AI_STATUS,
  KEY_DAY_TYPE,
  type KeyDayReminder,
  type KeyDayType,
  RECURRENT,
  type Recurrent,
  REMINDER_TYPE,
} from '../../../contract/key-days'
import { toLunar, toSolar } from '../../../contract/lunar'
import type { StoredKeyDay } from '../../records/records'
import { dayOf, readTime, todayAt, writeTime } from './occurrences'

export const TYPE_NAMES = new Map<KeyDayType, string>([
  [KEY_DAY_TYPE.BIRTHDAY, '生日'],
  [KEY_DAY_TYPE.ANNIVERSARY, '纪念日'],
  [KEY_DAY_TYPE.SCHEDULE, '日程'],
  [KEY_DAY_TYPE.MOOD, '心情'],
])

const TYPE_WORDS: [RegExp, KeyDayType][] = [
  [/生日/, KEY_DAY_TYPE.BIRTHDAY],
  [/纪念日|周年/, KEY_DAY_TYPE.ANNIVERSARY],
  [/心情|开心|难过/, KEY_DAY_TYPE.MOOD],
]

const RECURRENT_WORDS: [RegExp, Recurrent][] = [
  [/每天/, RECURRENT.DAILY],
  [/每周/, RECURRENT.WEEKLY],
  [/每个?月/, RECURRENT.MONTHLY],
  [/每年/, RECURRENT.YEARLY],
]

const WAYS = { 短信: REMINDER_TYPE.SMS, 电话: REMINDER_TYPE.PHONE, 闹钟: REMINDER_TYPE.ALARM_CLOCK }

const RELATIVE_DAYS = { 大前天: -3, 前天: -2, 昨天: -1, 今天: 0, 每天: 0, 明天: 1, 后天: 2, 大后天: 3 }

const RELATIVE_YEARS = { 大前: -3, 前: -2, 去: -1, 今: 0, 明: 1, 后: 2, 大后: 3 }

const LONGEST_TITLE = 30
const REMINDER_TIME = '10:00'
const QUESTION = '是哪一天呢？'

const wordIn = <T>(words: [RegExp, T][], text: string) => words.find(([word]) => word.test(text))?.[1]

const NUMERALS = '零一二三四五六七八九'
const numberOf = (numerals: string) => {
  const [tens, ones] = numerals.replace('两', '二').split('十')
  if (ones === undefined) return NUMERALS.indexOf(tens!)
  return (tens ? NUMERALS.indexOf(tens) : 1) * 10 + (ones ? NUMERALS.indexOf(ones) : 0)
}

/** One way of writing for what people say in several: "今晚八点半" is "今天晚上8点半". */
const plain = (text: string) =>
  text
    .replace(/([今明昨])([早晚])上?/g, '$1天$2上')
    .replace(/半个?小时/g, '30分钟')
    .replace(/星期|礼拜/g, '周')
    .replace(/(?<!农历|阴历)(?=[正冬腊]月)/g, '农历')
    .replace(/正月/g, '1月')
    .replace(/冬月/g, '11月')
    .replace(/腊月/g, '12月')
    .replace(/(?<![有早晚快慢多])[一二两三四五六七八九十]+(?=个?(?:[天点月日号]|小时|分钟))/g, (number) =>
      String(numberOf(number)),
    )
    .replace(/(?<=\d月)初?([一二三四五六七八九十]+)/g, (_, number: string) => String(numberOf(number)))

const TAKEN = '\0'

/** A text out of which piece after piece is taken; what is left becomes the title. */
class Sentence {
  constructor(public rest: string) {}

  /** All pieces of the kind go; the last one counts, since a later word corrects an earlier one. */
  take(kind: RegExp): RegExpExecArray | undefined {
    const found = [...this.rest.matchAll(kind)]
    this.rest = this.rest.replace(kind, (piece) => TAKEN.repeat(piece.length))
    return found.at(-1)
  }
}

interface FoundDay {
  day: Dayjs
  isLunar?: boolean
  /** "下周" names no day: the user has to confirm it. */
  isVague?: boolean
}

/** Words for a day, and which day they mean. */
type DayWords = [RegExp, (match: string[], today: Dayjs) => FoundDay | undefined]

const WEEK = '一二三四五六日'
const mondayOf = (day: Dayjs) => day.subtract((day.day() + 6) % 7, 'day')

/** "上", "这", "下下" before a week or a month; not the end of "早上", "马上", "一下". */
const WHICH = '(?:((?<![早晚马加赶])上+|(?<![楼底一])下+|[这本])个?)'
const stepsOf = (which = '') =>
  which.startsWith('上') ? -which.length : which.startsWith('下') ? which.length : 0

const inMonth = (month: Dayjs, date: string) => month.date(Math.min(Number(date), month.daysInMonth()))

const exactDays: DayWords[] = [
  [
    /(农历|阴历)?(?:(?:(\d{4})|(大?[前后]|[去今明]))年的?)?(农历|阴历)?(?<!\d)(1[0-2]|0?[1-9])月(3[01]|[12]\d|0?[1-9])(?!\d)[日号]?/g,
    ([, before, digits, word, behind, month, date], today) => {
      const isLunar = Boolean(before || behind)
      const year = word ? today.year() + RELATIVE_YEARS[word as keyof typeof RELATIVE_YEARS] : digits
      const dayIn = (year: number) => {
        if (!isLunar)
          return today
            .year(year)
            .date(1)
            .month(Number(month) - 1)
            .date(Number(date))
        const solar = toSolar({ year, month: Number(month), day: Number(date), isLeap: false })
        return solar ? readTime(solar) : undefined
      }
      const thisYear = isLunar ? toLunar(dayOf(today))!.year : today.year()
      const day = dayIn(Number(year ?? thisYear))
      const next = !year && day?.isBefore(today) ? dayIn(thisYear + 1) : day
      return next && { day: next, isLunar }
    },
  ],
  [/(\d{1,4})天[之以]?后/g, ([, days], today) => ({ day: today.add(Number(days), 'day') })],
  [
    new RegExp(`${WHICH}月的?(3[01]|[12]\\d|0?[1-9])[号日]`, 'g'),
    ([, which, date = ''], today) => ({ day: inMonth(today.date(1).add(stepsOf(which), 'month'), date) }),
  ],
  [
    /大[前后]天|[前昨今明后每]天/g,
    ([word], today) => ({ day: today.add(RELATIVE_DAYS[word as keyof typeof RELATIVE_DAYS], 'day') }),
  ],
  [
    new RegExp(`每?${WHICH}?周([一二三四五六日天])`, 'g'),
    ([, which, name = ''], today) => {
      const day = mondayOf(today).add(WEEK.indexOf(name.replace('天', '日')), 'day')
      const weeks = !which && day.isBefore(today) ? 1 : stepsOf(which)
      return { day: day.add(weeks, 'week') }
    },
  ],
]

const daysOfMonth: DayWords[] = [
  [
    /(?:每个?月)?(3[01]|[12]\d|0?[1-9])[号日]/g,
    ([, date = ''], today) => {
      const days = [0, 1].map((step) => inMonth(today.date(1).add(step, 'month'), date))
      return { day: days.find((day) => !day.isBefore(today))! }
    },
  ],
]

const vagueDays: DayWords[] = [
  [
    new RegExp(`${WHICH}周`, 'g'),
    ([, which], today) => ({ day: mondayOf(today).add(stepsOf(which), 'week'), isVague: true }),
  ],
  [
    new RegExp(`${WHICH}?月底`, 'g'),
    ([, which], today) => ({
      day: inMonth(today.date(1).add(stepsOf(which), 'month'), '31'),
      isVague: true,
    }),
  ],
  [
    /过年/g,
    (_, today) => {
      const year = toLunar(dayOf(today))!.year + 1
      return { day: readTime(toSolar({ year, month: 1, day: 1, isLeap: false })!), isVague: true }
    },
  ],
]

/** Words of time that no rule above has taken: whatever day was read, the user has to confirm it. */
const UNREAD =
  /(?<![早晚])[上下前后这本]个?(?:[周月年]|季度|学期)|[去今明]年|周末|[年月]初|年[底末中]|\d月|\d天前|[\d一两几半]个?(?:周(?![年岁])|月|年(?!级)|季度)|元旦|春节|除夕|元宵|清明|端午|中秋|重阳|国庆|圣诞|\0[到至][\0\d]/

function dayIn(sentence: Sentence, today: Dayjs): FoundDay | undefined {
  for (const kinds of [exactDays, daysOfMonth, vagueDays]) {
    const found = kinds.flatMap(([kind, read]) => {
      const match = sentence.take(kind)
      return match ? { at: match.index, day: read(match, today) } : []
    })
    const last = found.sort((one, other) => other.at - one.at)[0]
    if (last?.day) return last.day
  }
  return undefined
}

/** Minutes since midnight. */
function timeIn(sentence: Sentence): number | undefined {
  const time = sentence.take(
    /(凌晨|早上|早晨|上午|中午|下午|傍晚|晚上)?(\d{1,2})(?:[:：](\d{2})|点(?:(半)|(\d{1,2})分?|钟|整)?)/g,
  )
  if (!time) return undefined
  const [, part = '', hour, minute, half, minutes] = time
  const isAfternoon = /下午|傍晚|晚上/.test(part) && Number(hour) < 12
  return ((Number(hour) + (isAfternoon ? 12 : 0)) % 24) * 60 + (half ? 30 : Number(minute ?? minutes ?? 0))
}

/** `undefined` when the sentence doesn't speak of one. */
function reminderIn(sentence: Sentence): ((start: Dayjs) => KeyDayReminder) | undefined {
  const way = /(短信|电话|闹钟)提醒/.exec(sentence.rest)?.[1] as keyof typeof WAYS | undefined
  const advance = sentence.take(/提前(\d{1,3})个?(天|小时|分钟)/g)
  const isAsked = sentence.take(/(?:请|记得)?[用发打]?(?:短信|电话|闹钟)?提醒(?:我|一下)*/g)
  if (!advance && !isAsked) return undefined
  const reminder_types = [way ? WAYS[way] : REMINDER_TYPE.OFFLINE_PUSH]
  const [, amount, unit] = advance ?? []
  if (!unit || unit === '天')
    return () => ({ advance_day: Number(amount ?? 0), time: REMINDER_TIME, reminder_types })
  return (start) => {
    const at = start.subtract(Number(amount), unit === '小时' ? 'hour' : 'minute')
    const advance_day = start.startOf('day').diff(at.startOf('day'), 'day')
    return { advance_day, time: at.format('HH:mm'), reminder_types }
  }
}

const titleOf = (rest: string) =>
  rest
    .replaceAll(TAKEN, '')
    .replace(/每个?[天周月年]/g, '')
    .replace(/[改换挪推][到成为迟]+/g, '')
    .replace(/[\s，,。.；;、]{2,}/g, '，')
    .replace(/^[\s\p{P}]+|[\s\p{P}是在]+$/gu, '')
    .slice(0, LONGEST_TITLE)

/**
 * What the texts of a key day's session say, taken together. What they leave open stays as it was; a day that nobody
 * has named yet is asked for.
 */
export function recognise(keyDay: StoredKeyDay, now: number): Partial<StoredKeyDay> {
  const text = keyDay.texts.join('，')
  if (!/[\p{L}\p{N}]/u.test(text)) return { ai_status: KEY_DAY_AI_STATUS.FAILED }

  const sentences = keyDay.texts.map((text) => new Sentence(plain(text)))
  /** A later text corrects an earlier one. */
  const read = <T>(find: (sentence: Sentence) => T | undefined) =>
    sentences.map(find).findLast((found) => found !== undefined)
  const known = keyDay.start_time ? readTime(keyDay.start_time) : undefined
  const reminder = read(reminderIn)
  const time = read(timeIn)
  const days = sentences.map((sentence) => dayIn(sentence, todayAt(now)))
  const named = days.findLastIndex(Boolean)
  const found = days[named]
  // What came before the day that counts is settled by it.
  const isUnread = sentences.slice(named).some(({ rest }) => UNREAD.test(rest))
  const day = found?.day ?? known?.startOf('day')

  const type = wordIn(TYPE_WORDS, text) ?? (keyDay.type || KEY_DAY_TYPE.SCHEDULE)
  const isYearly = type === KEY_DAY_TYPE.BIRTHDAY || type === KEY_DAY_TYPE.ANNIVERSARY
  const recognised = {
    type,
    title: titleOf(sentences.map(({ rest }) => rest).join('，')) || keyDay.title || TYPE_NAMES.get(type)!,
    recurrent: wordIn(RECURRENT_WORDS, text) ?? (isYearly ? RECURRENT.YEARLY : keyDay.recurrent),
  }
  if (!day) return { ...recognised, ai_status: KEY_DAY_AI_STATUS.PENDING, ask: QUESTION }

  const minutes = time ?? (known ? known.hour() * 60 + known.minute() : 0)
  const start = day.add(minutes, 'minute')
  return {
    ...recognised,
    day_type: found ? (found.isLunar ? DAY_TYPE.LUNAR : DAY_TYPE.SOLAR) : keyDay.day_type,
    start_time: writeTime(start),
    end_time: known && keyDay.end_time && writeTime(readTime(keyDay.end_time).add(start.diff(known))),
    reminder: reminder?.(start) ?? keyDay.reminder,
    ai_status: found?.isVague || isUnread ? KEY_DAY_AI_STATUS.ANALYZED : KEY_DAY_AI_STATUS.UNKNOWN,
  }
}
