import { expect, test } from 'vitest'
import { lunarWheels, readMoment, solarWheels } from './date-wheels'

const years = { minYear: 1900, maxYear: 2100 }
const texts = ({ columns, rows }: ReturnType<typeof solarWheels>) =>
  rows.map((row, column) => columns[column]![row]).join(' ')

test.each([
  ['solar', solarWheels, '2026-03-31 08:07', [126, 3, 30, 8, 7], '2026-04-30 08:07'],
  ['solar', solarWheels, '2024-02-29 08:07', [125, 1, 28, 8, 7], '2025-02-28 08:07'],
  ['lunar', lunarWheels, '2026-02-17 23:59', [126, 0, 0, 0, 0], '2026-02-17 00:00'],
  // 2025 has a leap sixth month, 2026 has none.
  ['lunar', lunarWheels, '2025-07-25 10:00', [125, 6, 28, 10, 0], '2025-08-22 10:00'],
  ['lunar', lunarWheels, '2025-07-25 10:00', [126, 6, 0, 10, 0], '2026-07-14 10:00'],
  // 1941 has a leap sixth month too.
  ['lunar', lunarWheels, '1942-12-24 00:00', [41, 10, 16, 0, 0], '1942-01-03 00:00'],
] as const)('%s wheels turned from %3$s', (_, wheels, moment, rows, expected) => {
  expect(wheels(moment, years).pick(rows)).toBe(expected)
})

test('both calendars show the same moment, also in a leap month', () => {
  const moment = '2025-07-25 10:30'
  expect(texts(solarWheels(moment, years))).toBe('2025 7月 25日 10时 30分')
  expect(texts(lunarWheels(moment, years))).toBe('2025 闰六月 初一 10时 30分')
  const { pick, rows } = lunarWheels(moment, years)
  expect(pick(rows)).toBe(moment)
})

test('nothing after the latest moment can be chosen', () => {
  const limits = { ...years, max: '2026-06-15 10:30' }
  const lengths = (wheels: typeof solarWheels, moment: string) =>
    wheels(moment, limits).columns.map(({ length }) => length)
  expect(lengths(solarWheels, '2026-06-15 10:05')).toEqual([127, 6, 15, 11, 31])
  // The first day of the fifth month of 2026 is its latest day that is offered.
  expect(lengths(lunarWheels, '2026-06-15 10:05')).toEqual([127, 5, 1, 11, 31])
  expect(solarWheels('2025-08-20 12:00', limits).pick([126, 7, 19, 12, 0])).toBe('2026-06-15 10:30')
})

test('the lunar wheels end with the last day of the last year', () => {
  const { columns } = lunarWheels('2100-12-31 00:00', years)
  const last = columns.slice(0, 3).map((column) => column.length - 1)
  expect(lunarWheels('2100-12-31 00:00', years).pick(last)).toBe('2100-12-31 00:00')
})

test.each([
  ['2026-3-5 8:07', '2026-03-05 08:07'],
  ['2026/03/05', '2026-03-05 00:00'],
  ['soon', undefined],
  ['', undefined],
])('"%s" is read as %s', (text, moment) => expect(readMoment(text)).toBe(moment))
