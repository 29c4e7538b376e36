/** The Chinese lunar calendar from 1900 to 2100. Solar days are texts, "YYYY-MM-DD". */

export const FIRST_YEAR = 1900
export const FIRST_NEW_YEAR = '1900-01-31'

/**
 * Five hexadecimal digits a year. From the left: whether the leap month is a long one, months 1 to 12 (a set bit is a
 * long month of 30 days), and the month behind which the leap month stands.
 */
const YEARS = `
04bd8 04ae0 0a570 054d5 0d260 0d950 16554 056a0 09ad0 055d2 04ae0 0a5b6 0a4d0 0d250 1d255 0b540
0d6a0 0ada2 095b0 14977 04970 0a4b0 0b4b5 06a50 06d40 1ab54 02b60 09570 052f2 04970 06566 0d4a0
0ea50 16a95 05ad0 02b60 186e3 092e0 1c8d7 0c950 0d4a0 1d8a6 0b550 056a0 1a5b4 025d0 092d0 0d2b2
0a950 0b557 06ca0 0b550 15355 04da0 0a5b0 14573 052b0 0a9a8 0e950 06aa0 0aea6 0ab50 04b60 0aae4
0a570 05260 0f263 0d950 05b57 056a0 096d0 04dd5 04ad0 0a4d0 0d4d4 0d250 0d558 0b540 0b6a0 195a6
095b0 049b0 0a974 0a4b0 0b27a 06a50 06d40 0af46 0ab60 09570 04af5 04970 064b0 074a3 0ea50 06b58
05ac0 0ab60 096d5 092e0 0c960 0d954 0d4a0 0da50 07552 056a0 0abb7 025d0 092d0 0cab5 0a950 0b4a0
0baa4 0ad50 055d9 04ba0 0a5b0 15176 052b0 0a930 07954 06aa0 0ad50 05b52 04b60 0a6e6 0a4e0 0d260
0ea65 0d530 05aa0 076a3 096d0 04afb 04ad0 0a4d0 1d0b6 0d250 0d520 0dd45 0b5a0 056d0 055b2 049b0
0a577 0a4b0 0aa50 1b255 06d20 0ada0 14b63 09370 049f8 04970 064b0 168a6 0ea50 06b20 1a6c4 0aae0
092e0 0d2e3 0c960 0d557 0d4a0 0da50 05d55 056a0 0a6d0 055d4 052d0 0a9b8 0a950 0b4a0 0b6a6 0ad50
055a0 0aba4 0a5b0 052b0 0b273 06930 07337 06aa0 0ad50 14b55 04b60 0a570 054e4 0d160 0e968 0d520
0daa0 16aa6 056d0 04ae0 0a9d4 0a2d0 0d150 0f252 0d520
`
  .trim()
  .split(/\s/)
  .map((code) => parseInt(code, 16))

const DAY_MS = 24 * 3600 * 1000
const dayNumber = (day: string) => Date.parse(day) / DAY_MS

export interface LunarMonth {
  year: number
  /** 1 to 12 */
  month: number
  /** It repeats the month before it, under the same number. */
  isLeap: boolean
  days: number
}

export type LunarDate = Omit<LunarMonth, 'days'> & { day: number }

/** The twelve or thirteen months of a lunar year; none outside the calendar's years. */
export function lunarMonths(year: number): LunarMonth[] {
  const code = YEARS[year - FIRST_YEAR]
  if (code === undefined) return []
  const leapMonth = code & 0xf
  return Array.from({ length: 12 }, (_, index) => index + 1).flatMap((month) => {
    const days = code & (0x10000 >> month) ? 30 : 29
    const leap = { year, month, isLeap: true, days: code & 0x10000 ? 30 : 29 }
    return [{ year, month, isLeap: false, days }, ...(month === leapMonth ? [leap] : [])]
  })
}

const lengthOf = (months: LunarMonth[]) => months.reduce((sum, { days }) => sum + days, 0)

const newYears: number[] = []
YEARS.reduce((day, _, index) => {
  newYears.push(day)
  return day + lengthOf(lunarMonths(FIRST_YEAR + index))
}, dayNumber(FIRST_NEW_YEAR))

/** `undefined` outside the calendar's years. */
export function toLunar(solarDay: string): LunarDate | undefined {
  const day = dayNumber(solarDay)
  const index = newYears.findLastIndex((newYear) => newYear <= day)
  let left = day - newYears[index]!
  for (const { days, ...month } of lunarMonths(FIRST_YEAR + index)) {
    if (left < days) return { ...month, day: left + 1 }
    left -= days
  }
  return undefined
}

/** Where a short month has no 30th, its last day; where the year has no such leap month, the ordinary one. */
export function toSolar({ year, month, isLeap, day }: LunarDate): string | undefined {
  const months = lunarMonths(year)
  const isAsked = (one: LunarMonth) => one.month === month && one.isLeap === isLeap
  const found = months.find(isAsked) ?? months.find((one) => one.month === month)
  if (!found) return undefined
  const before = lengthOf(months.slice(0, months.indexOf(found)))
  const days = newYears[year - FIRST_YEAR]! + before + Math.min(day, found.days) - 1
  return new Date(days * DAY_MS).toISOString().slice(0, 10)
}

const MONTHS = [
  '正月',
  '二月',
  '三月',
  '四月',
  '五月',
  '六月',
  '七月',
  '八月',
  '九月',
  '十月',
  '冬月',
  '腊月',
]
const DIGITS = ['一', '二', '三', '四', '五', '六', '七', '八', '九', '十']

/** Without the mark of a leap month. */
export const lunarMonthName = (month: number) => MONTHS[month - 1] ?? ''

export function lunarDayName(day: number): string {
  if (day === 20) return '二十'
  if (day === 30) return '三十'
  return (['初', '十', '廿'][Math.floor((day - 1) / 10)] ?? '') + (DIGITS[(day - 1) % 10] ?? '')
}
