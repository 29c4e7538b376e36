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
import { clockAt, dayOf, readTime, todayAt, writeTime } from './occurrences'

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
const digitsOf = (numerals: string) =>
  numerals.replace(/./g, (numeral) =>
    String(NUMERALS.indexOf(numeral.replace('〇', '零').replace('两', '二'))),
  )

/** "一百二十" is "120". What is no number stays. */
function numberOf(numerals: string): string {
  const found = /^(?:(.)百)?零?(?:(.?)(十))?(.?)$/.exec(numerals)
  if (!found) return numerals
  const [, hundreds = '', tens = '', isTens, ones = ''] = found
  return String(
    Number(digitsOf(hundreds)) * 100 +
      (isTens ? Number(digitsOf(tens) || 1) * 10 : 0) +
      Number(digitsOf(ones)),
  )
}

const NUMBER = '[一二两三四五六七八九十百零]{1,6}'
const COUNTED = new RegExp(
  `(?<![有早晚快慢多周])${NUMBER}(?=个?半?(?:[天点月日号]|小时|分钟)|(?:周|年|个月)[之以]?[前后])`,
  'g',
)
const DATED = new RegExp(
  `(?<=\\d月(?:农历)?)${NUMBER}|(?<=\\d点)(?:零[一二三四五六七八九]|[二三四五]?十[一二三四五六七八九]?)`,
  'g',
)

/** One way of writing for what people say in several: "今晚八点半" is "今天晚上8点半". */
const plain = (text: string) =>
  text
    .replace(/([今明昨])([早晚])上?/g, '$1天$2上')
    .replace(/星期|礼拜/g, '周')
    .replace(/廿/g, '二十')
    .replace(/[零〇一二三四五六七八九]{4}(?=年)/g, digitsOf)
    .replace(/(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})日?/g, '$1年$2月$3日')
    .replace(/(?<!农历|阴历)(?=[正冬腊]月)/g, '农历')
    .replace(/正月/g, '1月')
    .replace(/冬月/g, '11月')
    .replace(/腊月/g, '12月')
    .replace(COUNTED, numberOf)
    .replace(/(?<=\d月)初/g, '农历')
    .replace(DATED, numberOf)
    .replace(/(?<=点)[一三]刻/g, (quarters) => (quarters === '一刻' ? '15分' : '45分'))
    .replace(/(\d{1,2})个半小时/g, (_, hours) => `${Number(hours) * 60 + 30}分钟`)
    .replace(/半个?小时/g, '30分钟')
    .replace(/(?<![\d-])(\d{1,2})[-~～到至](?=\d{1,2}([号日点]))/g, '$1$2到')
    .replace(/(\d{1,3}个?(?:天|小时|分钟))前(?=提醒)/g, '提前$1')
    .replace(/(?<!提)前(?=\d{1,3}个?(?:天|小时|分钟)提醒)/g, '提前')

const PART_OF_DAY = '凌晨|早上|早晨|清晨|上午|中午|下午|傍晚|晚上|夜里|夜晚|深夜|半夜'

/** "到5点", "到周五" behind a beginning; not "改到周五". */
const END = new RegExp(
  `(?<=[\\d号日天点半分一二三四五六])[-~～到至](?:(?:${PART_OF_DAY})?\\d{1,2}(?:[:：]\\d{2}|[月号日点])[\\d号日分半]{0,3}|周[一二三四五六日天]|[今明后]天){1,3}`,
  'g',
)

const TAKEN = '\0'
const blank = (piece: string) => TAKEN.repeat(piece.length)

/** A text out of which piece after piece is taken; what is left becomes the title. */
class Sentence {
  title: string
  /** The same without what no rule may read. */
  unread: string
  /** Something is said that no rule understands: the user has to confirm the day. */
  isUnclear: boolean
  readonly #isCorrected: boolean

  constructor(text: string) {
    this.title = plain(text)
    this.unread = this.title.replace(END, blank)
    this.isUnclear = this.unread !== this.title
    this.#isCorrected = /[改换挪推][到成为迟]|不[对是]/.test(text)
  }

  /** All pieces of the kind go. */
  take(kind: RegExp): RegExpExecArray[] {
    const found = [...this.unread.matchAll(kind)]
    let title = ''
    for (const { 0: piece, index } of found) title += this.title.slice(title.length, index) + blank(piece)
    this.title = title + this.title.slice(title.length)
    this.unread = this.unread.replace(kind, blank)
    return found
  }

  /** Of several the first counts, and the user is asked; but the last one when it corrects the others. */
  choose<T extends { index: number }>(found: T[]): T | undefined {
    if (this.#isCorrected) return found.toSorted((one, other) => one.index - other.index).at(-1)
    if (found.length > 1) this.isUnclear = true
    return found[0]
  }
}

interface FoundDay {
  day: Dayjs
  isLunar?: boolean
  /** "下周" names no day: the user has to confirm it. */
  isVague?: boolean
}

interface Context {
  /** Behind "三年后的" the day three years ahead. */
  today: Dayjs
  /** Then the day lies in the year, month or week of `today`; else it is the next one. */
  isThere: boolean
  isLunar: boolean
}

/** Words for a day, and which day they mean. */
type DayWords = [RegExp, (match: string[], context: Context) => FoundDay | undefined]

const WEEK = '一二三四五六日'
const mondayOf = (day: Dayjs) => day.subtract((day.day() + 6) % 7, 'day')

/** "上", "这", "下下" before a week or a month; not the end of "早上", "楼上", "一下". */
const WHICH = '(?:((?<![早晚马加赶线楼网路街车船海山])上{1,3}|(?<![楼底一])下{1,3}|[这本])个?)'
const stepsOf = (which = '') =>
  which.startsWith('上') ? -which.length : which.startsWith('下') ? which.length : 0

/** The last day in a shorter month. */
const inMonth = (month: Dayjs, date: string) => month.date(Math.min(Number(date), month.daysInMonth()))

const lunarDay = (year: number, month: string, date: string): FoundDay | undefined => {
  const solar = toSolar({ year, month: Number(month), day: Number(date), isLeap: false })
  return solar ? { day: readTime(solar), isLunar: true } : undefined
}

const solarDay = (year: number, month: string, date: string): FoundDay => {
  const first = readTime(`${year}-${month.padStart(2, '0')}-01`)
  return { day: inMonth(first, date), isVague: Number(date) > first.daysInMonth() }
}

const lunarYearOf = (day: Dayjs) => toLunar(dayOf(day))?.year ?? day.year()

const exactDays: DayWords[] = [
  [
    /(?:(?:(\d{4})|(大?[前后]|[去今明]))年的?\0*)?(?<!\d)(1[0-2]|0?[1-9])月\0*(3[01]|[12]\d|0?[1-9])(?!\d)[日号]?/g,
    ([, digits, word, month = '', date = ''], { today, isThere, isLunar }) => {
      const dayIn = (year: number) => (isLunar ? lunarDay : solarDay)(year, month, date)
      // Until the lunar new year, its last month still is that of the year before.
      const thisYear = isLunar && month === '12' ? lunarYearOf(today) : today.year()
      if (digits) return dayIn(Number(digits))
      if (word) return dayIn(thisYear + RELATIVE_YEARS[word as keyof typeof RELATIVE_YEARS])
      if (isThere) return dayIn(thisYear)
      return [-1, 0, 1]
        .map((step) => dayIn(thisYear + step))
        .find((found) => found && !found.day.isBefore(today))
    },
  ],
  [
    new RegExp(`${WHICH}月的?(3[01]|[12]\\d|0?[1-9])[号日]`, 'g'),
    ([, which, date = ''], { today }) => ({ day: inMonth(today.date(1).add(stepsOf(which), 'month'), date) }),
  ],
  [
    /大[前后]天|[前昨今明后每]天/g,
    ([word], { today }) => ({ day: today.add(RELATIVE_DAYS[word as keyof typeof RELATIVE_DAYS], 'day') }),
  ],
  [
    new RegExp(`每?${WHICH}?周([一二三四五六日天])`, 'g'),
    ([, which, name = ''], { today, isThere }) => {
      const day = mondayOf(today).add(WEEK.indexOf(name.replace('天', '日')), 'day')
      const isNext = !which && !isThere && day.isBefore(today)
      return { day: day.add(isNext ? 1 : stepsOf(which), 'week') }
    },
  ],
]

const daysOfMonth: DayWords[] = [
  [
    /(?:每个?月)?(3[01]|[12]\d|0?[1-9])[号日]/g,
    ([, date = ''], { today }) => {
      const days = [0, 1].map((step) => inMonth(today.date(1).add(step, 'month'), date))
      return { day: days.find((day) => !day.isBefore(today))! }
    },
  ],
]

const vagueDays: DayWords[] = [
  [
    new RegExp(`${WHICH}周(?!末)`, 'g'),
    ([, which], { today }) => ({ day: mondayOf(today).add(stepsOf(which), 'week'), isVague: true }),
  ],
  [
    new RegExp(`${WHICH}?月底`, 'g'),
    ([, which], { today }) => ({
      day: inMonth(today.date(1).add(stepsOf(which), 'month'), '31'),
      isVague: true,
    }),
  ],
  [
    /过年/g,
    (_, { today }) => {
      const newYear = lunarDay(lunarYearOf(today) + 1, '1', '1')
      return newYear && { ...newYear, isVague: true }
    },
  ],
]

const UNITS = { 天: 'day', 日: 'day', 周: 'week', 个月: 'month', 年: 'year' } as const
const DISTANCE = /(?<![\d月])(\d{1,3})(天|日|周|个月|年)[之以]?([前后])的?/g

function dayIn(sentence: Sentence, today: Dayjs): FoundDay | undefined {
  const isLunar = sentence.take(/农历|阴历/g).length > 0
  const distances = sentence.take(DISTANCE).map(({ 0: words, 1: count, 2: unit, 3: direction, index }) => ({
    index,
    end: index + words.length,
    day: today.add(Number(count) * (direction === '前' ? -1 : 1), UNITS[unit as keyof typeof UNITS]),
    // "三周后" is hardly ever meant to the day, and "三天前" may count from another.
    isVague: !/[天日].*后/.test(words),
  }))
  for (const kinds of [exactDays, daysOfMonth, vagueDays]) {
    const found = kinds.flatMap(([kind, read]) =>
      sentence.take(kind).flatMap((match) => {
        const there = distances.find(({ end }) => end === match.index)
        const day = read(match, { today: there?.day ?? today, isThere: Boolean(there), isLunar })
        return day ? { index: match.index, ...day } : []
      }),
    )
    const day = sentence.choose(found)
    if (isLunar && day && !day.isLunar) sentence.isUnclear = true
    if (day) return day
  }
  return sentence.choose(distances)
}

const TIME = new RegExp(
  `(${PART_OF_DAY})?(?<!\\d)(2[0-4]|1\\d|0?\\d)(?:[:：]([0-5]\\d)|点(?:(半)|([0-5]?\\d)分?|钟|整)?)`,
  'g',
)

/** What an hour is on a clock of 24; the night goes on behind midnight. */
function hourOf(part: string, hour: number): number {
  if (/晚|夜/.test(part)) return hour < 5 ? hour + 24 : hour <= 12 ? hour + 12 : hour
  if (part === '凌晨') return hour % 12
  const isLater = /下午|傍晚/.test(part) ? hour < 12 : part === '中午' && hour < 5
  return isLater ? hour + 12 : hour
}

/** Minutes since midnight. */
function timeIn(sentence: Sentence): number | undefined {
  const time = sentence.choose(sentence.take(TIME))
  if (!time) return undefined
  const [, part = '', digits, minute, half, minutes] = time
  const hour = hourOf(part, Number(digits))
  // "明天夜里2点" may be this night or the next.
  if (hour > 24) sentence.isUnclear = true
  return hour * 60 + (half ? 30 : Number(minute ?? minutes ?? 0))
}

type MakeReminder = (start: Dayjs, hasTime: boolean, clock: Dayjs) => KeyDayReminder

/** `undefined` when the sentence doesn't speak of one. */
function reminderIn(sentence: Sentence): MakeReminder | undefined {
  const way = /(短信|电话|闹钟)提醒/.exec(sentence.unread)?.[1] as keyof typeof WAYS | undefined
  const advance = sentence.take(/提前(\d{1,3})个?(天|小时|分钟)(?!半)/g).at(-1)
  const isAsked = sentence.take(/(?:请|记得)?[用发打]?(?:短信|电话|闹钟)?提醒(?:我|一下)*/g).length > 0
  if (!advance && !isAsked) return undefined
  const reminder_types = [way ? WAYS[way] : REMINDER_TYPE.OFFLINE_PUSH]
  const [, amount, unit] = advance ?? []
  if (!unit || unit === '天')
    return (start, hasTime, clock) => {
      const usual = readTime(`${dayOf(start)} ${REMINDER_TIME}`)
      // The usual time comes after the start, or is over already.
      const isTooLate = !advance && hasTime && (start.isBefore(usual) || usual.isBefore(clock))
      return {
        advance_day: Number(amount ?? 0),
        time: isTooLate ? start.format('HH:mm') : REMINDER_TIME,
        reminder_types,
      }
    }
  return (start) => {
    const at = start.subtract(Number(amount), unit === '小时' ? 'hour' : 'minute')
    const advance_day = start.startOf('day').diff(at.startOf('day'), 'day')
    return { advance_day, time: at.format('HH:mm'), reminder_types }
  }
}

/** Words of time that no rule above has taken: whatever day was read, the user has to confirm it. */
const UNREAD = {
  period: /(?<![早晚])[上下前后这本]个?(?:[周月年]|季度|学期)|[去今明]年|周末/,
  partOfPeriod: /[年月]初|年[底末中]|[上中下]旬|\d月/,
  partOfDay: new RegExp(PART_OF_DAY),
  length: /[\d一两几半]个?(?:周(?![年岁])|月|年(?!级)|季度|天|小时|分钟)/,
  clock: /\d[:：]\d|\d点/,
  feast: /元旦|春节|除夕|元宵|清明|端午|中秋|重阳|国庆|圣诞/,
  repetition: /隔[天日周月年]|每[\d两几]|工作日/,
  leapMonth: /闰/,
}

const titleOf = (rest: string) =>
  rest
    .replaceAll(TAKEN, '')
    .replace(/每个?[天周月年]/g, '')
    .replace(/[改换挪推][到成为迟]+/g, '')
    .replace(/[\s，,。.；;、]{2,}/g, '，')
    .replace(/^[\s\p{P}]+|(?<![\s\p{P}是在])[\s\p{P}是在]+$/gu, '')

/** When each text was given, in seconds. Old records don't tell. */
export const saidAt = ({ texts, said_at, created_at }: StoredKeyDay): number[] =>
  texts.map((_, index) => said_at?.[index] ?? created_at)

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
  const saidTimes = saidAt(keyDay)
  const days = sentences.map((sentence, index) => dayIn(sentence, todayAt(saidTimes[index]!)))
  const named = days.findLastIndex(Boolean)
  const found = days[named]
  // What came before the day that counts is settled by it.
  const isUnclear = sentences
    .slice(named)
    .some(
      (sentence) => sentence.isUnclear || Object.values(UNREAD).some((words) => words.test(sentence.unread)),
    )
  const day = found?.day ?? known?.startOf('day')

  const type = wordIn(TYPE_WORDS, text) ?? (keyDay.type || KEY_DAY_TYPE.SCHEDULE)
  const isYearly = type === KEY_DAY_TYPE.BIRTHDAY || type === KEY_DAY_TYPE.ANNIVERSARY
  const title = titleOf(sentences.map(({ title }) => title).join('，'))
  // What doesn't fit the title stands in the notes, unless these hold something else. A new date adds nothing to them.
  const notes = keyDay.texts.filter((_, index) => titleOf(sentences[index]!.title)).join('，')
  const isLost = title.length > LONGEST_TITLE && notes.startsWith(keyDay.content)
  const recognised = {
    type,
    title: title.slice(0, LONGEST_TITLE) || keyDay.title || TYPE_NAMES.get(type)!,
    content: isLost ? notes : keyDay.content,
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
    reminder: reminder?.(start, time !== undefined || minutes > 0, clockAt(now)) ?? keyDay.reminder,
    ai_status: found?.isVague || isUnclear ? KEY_DAY_AI_STATUS.ANALYZED : KEY_DAY_AI_STATUS.UNKNOWN,
  }
}
