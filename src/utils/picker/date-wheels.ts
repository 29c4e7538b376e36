import { FIRST_NEW_YEAR, lunarDayName, lunarMonthName, lunarMonths, toLunar, toSolar } from '@contract/lunar'
import dayjs from 'dayjs'

/**
 * The wheels of a date picker. Their rows follow from the chosen moment, a text such as "2026-03-05 08:07", which
 * stays the same when the calendar changes. Texts of this form can be compared.
 */
interface DateWheels {
  columns: string[][]
  /** The row of each column that stands for the moment. */
  rows: number[]
  /** The moment that other rows stand for. Where a month is too short, its last day. */
  pick: (rows: readonly number[]) => string
}

interface DateLimits {
  minYear: number
  maxYear: number
  /** The latest moment. */
  max?: string
}

export const MOMENT_PATTERN = 'YYYY-MM-DD HH:mm'

const twoDigits = (number: number) => String(number).padStart(2, '0')
const dateText = (year: number, month: number, day: number) => `${year}-${twoDigits(month)}-${twoDigits(day)}`
const numbers = (from: number, to: number) =>
  Array.from({ length: Math.max(0, to - from + 1) }, (_, index) => from + index)
/** The row of a column that has become shorter. */
const inside = <T>(list: readonly T[], row = 0): T => list[Math.max(0, Math.min(row, list.length - 1))]!
const rowOf = <T>(list: readonly T[], isChosen: (item: T) => boolean) => Math.max(0, list.findIndex(isChosen))

/** "2026-3-5 8:07" and "2026/03/05" are read too; anything else is undefined. */
export function readMoment(text: string): string | undefined {
  const date = dayjs(text.replaceAll('-', '/'))
  return text && date.isValid() ? date.format(MOMENT_PATTERN) : undefined
}

const latest = ({ maxYear, max }: DateLimits) => {
  const end = `${maxYear}-12-31 23:59`
  return max && max < end ? max : end
}

/** Hours of a day and minutes of an hour, up to the latest moment. */
function timeWheels(date: string, hour: number, last: string) {
  const isLastDay = date === last.slice(0, 10)
  const hours = numbers(0, isLastDay ? Number(last.slice(11, 13)) : 23)
  const isLastHour = isLastDay && hour === hours.length - 1
  return { hours, minutes: numbers(0, isLastHour ? Number(last.slice(14)) : 59) }
}

function withTime(date: string, [hour = 0, minute = 0]: readonly number[], last: string): string {
  const moment = `${date} ${twoDigits(hour)}:${twoDigits(minute)}`
  return moment < last ? moment : last
}

const timeColumns = ({ hours, minutes }: ReturnType<typeof timeWheels>) => [
  hours.map((hour) => `${hour}时`),
  minutes.map((minute) => `${minute}分`),
]

export function solarWheels(moment: string, limits: DateLimits): DateWheels {
  const last = latest(limits)
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0] = moment.split(/\D/).map(Number)
  const monthsOf = (year: number) => numbers(1, last.startsWith(`${year}-`) ? Number(last.slice(5, 7)) : 12)
  const daysOf = (year: number, month: number) => {
    const isLastMonth = last.startsWith(dateText(year, month, 0).slice(0, 8))
    return numbers(1, isLastMonth ? Number(last.slice(8, 10)) : new Date(year, month, 0).getDate())
  }

  const years = numbers(limits.minYear, Number(last.slice(0, 4)))
  return {
    columns: [
      years.map(String),
      monthsOf(year).map((month) => `${month}月`),
      daysOf(year, month).map((day) => `${day}日`),
      ...timeColumns(timeWheels(moment.slice(0, 10), hour, last)),
    ],
    rows: [rowOf(years, (one) => one === year), month - 1, day - 1, hour, minute],
    pick([yearRow, monthRow, dayRow, ...time]) {
      const year = inside(years, yearRow)
      const month = inside(monthsOf(year), monthRow)
      return withTime(dateText(year, month, inside(daysOf(year, month), dayRow)), time, last)
    },
  }
}

export function lunarWheels(moment: string, limits: DateLimits): DateWheels {
  const last = latest(limits)
  const isOffered = (date?: string) => date !== undefined && date <= last.slice(0, 10)
  const [hour = 0, minute = 0] = moment.slice(11).split(':').map(Number)
  const chosen = toLunar(moment.slice(0, 10)) ?? toLunar(FIRST_NEW_YEAR)!

  const monthsOf = (year: number) =>
    lunarMonths(year).filter((month) => isOffered(toSolar({ ...month, day: 1 })))
  const daysOf = (month: ReturnType<typeof lunarMonths>[number]) =>
    numbers(1, month.days).filter((day) => isOffered(toSolar({ ...month, day })))

  /** A leap month follows the ordinary one of its name. */
  const placeOf = ({ month, isLeap }: { month: number; isLeap: boolean }) => month + (isLeap ? 0.5 : 0)

  const years = numbers(limits.minYear, limits.maxYear).filter((year) => monthsOf(year).length)
  const months = monthsOf(chosen.year)
  const monthRow = rowOf(months, ({ month, isLeap }) => month === chosen.month && isLeap === chosen.isLeap)
  return {
    columns: [
      years.map(String),
      months.map(({ month, isLeap }) => `${isLeap ? '闰' : ''}${lunarMonthName(month)}`),
      daysOf(inside(months, monthRow)).map(lunarDayName),
      ...timeColumns(timeWheels(moment.slice(0, 10), hour, last)),
    ],
    rows: [rowOf(years, (year) => year === chosen.year), monthRow, chosen.day - 1, hour, minute],
    pick([yearRow, monthRow, dayRow, ...time]) {
      // A leap month shifts the rows of a year: the month is the one that the user sees, or the last one before it.
      const seen = placeOf(inside(months, monthRow))
      const month = monthsOf(inside(years, yearRow)).findLast((one) => placeOf(one) <= seen)!
      return withTime(toSolar({ ...month, day: inside(daysOf(month), dayRow) })!, time, last)
    },
  }
}
