/** A text, and which day and time it names. */
import type { Dayjs } from 'dayjs'
import { toLunar, toSolar } from '../../../../contract/lunar'
import type { StoredKeyDay } from '../../../records/records'
import { dayOf, readTime } from '../occurrences'
import { plain } from './plain-words'

const RELATIVE_DAYS = { 大前天: -3, 前天: -2, 昨天: -1, 今天: 0, 每天: 0, 明天: 1, 后天: 2, 大后天: 3 }

const RELATIVE_YEARS = { 大前: -3, 前: -2, 去: -1, 今: 0, 明: 1, 后: 2, 大后: 3 }

export const PART_OF_DAY = '凌晨|早上|早晨|清晨|上午|中午|下午|傍晚|晚上|夜里|夜晚|深夜|半夜'

/** "到5点", "到周五" behind a beginning; not "改到周五". */
const END = new RegExp(
  `(?<=[\\d号日天点半分一二三四五六])[-~～到至](?:(?:${PART_OF_DAY})?\\d{1,2}(?:[:：]\\d{2}|[月号日点])[\\d号日分半]{0,3}|周[一二三四五六日天]|[今明后]天){1,3}`,
  'g',
)

const TAKEN = '\0'
const blank = (piece: string) => TAKEN.repeat(piece.length)

/** A text out of which piece after piece is taken; what is left becomes the title. */
export class Sentence {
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

export interface FoundDay {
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
export const mondayOf = (day: Dayjs) => day.subtract((day.day() + 6) % 7, 'day')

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
    // Not "中山路18号", "3号楼".
    /(?:每个?月)?(?<!\d)(3[01]|[12]\d|0?[1-9])(?:日|(?<![路弄巷]\d+)号(?!楼(?!下)|线(?![上下])|诊室|会议室))/g,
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

export function dayIn(
  sentence: Sentence,
  today: Dayjs,
  { isThere = false, isLunar: wasLunar = false } = {},
): FoundDay | undefined {
  const isLunar = sentence.take(/农历|阴历/g).length > 0 || wasLunar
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
        const day = read(match, { today: there?.day ?? today, isThere: isThere || Boolean(there), isLunar })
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
export function timeIn(sentence: Sentence): number | undefined {
  const time = sentence.choose(sentence.take(TIME))
  if (!time) return undefined
  const [, part = '', digits, minute, half, minutes] = time
  const hour = hourOf(part, Number(digits))
  // "明天夜里2点" may be this night or the next.
  if (hour > 24) sentence.isUnclear = true
  return hour * 60 + (half ? 30 : Number(minute ?? minutes ?? 0))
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

export const isDoubtful = (sentence: Sentence): boolean =>
  sentence.isUnclear || Object.values(UNREAD).some((words) => words.test(sentence.unread))

export const titleOf = (rest: string) =>
  rest
    .replaceAll(TAKEN, '')
    .replace(/每个?[天周月年]/g, '')
    .replace(/[改换挪推][到成为迟]+/g, '')
    .replace(/[\s，,。.；;、]{2,}/g, '，')
    .replace(/^[\s\p{P}]+|(?<![\s\p{P}是在])[\s\p{P}是在]+$/gu, '')

/** When each text was given, in seconds. Old records don't tell. */
export const saidAt = ({ texts, said_at, created_at }: StoredKeyDay): number[] =>
  texts.map((_, index) => said_at?.[index] ?? created_at)
