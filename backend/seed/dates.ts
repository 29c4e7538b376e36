import { local } from '../calls/local-time'

/**
 * Dates of the seed lie around its first start, so that it always looks alive: "3h" is three hours ago, "5d 08:20"
 * that time five days ago, "05-12 20:10" the last time the calendar showed that day, so that seasons fit, and
 * "05-12 20:10 -1" a year before that.
 */
export function dateOf(text: string, now: number): number {
  const [first = '', time = '', years = '0'] = text.split(' ')
  if (first.endsWith('h')) return now - parseInt(first) * 3600
  const [hour = 0, minute = 0] = time.split(':').map(Number)
  const today = local(now).hour(hour).minute(minute).second(0)
  if (first.endsWith('d')) return today.subtract(parseInt(first), 'day').unix()
  const [month = 1, day = 1] = first.split('-').map(Number)
  const thisYear = today.month(month - 1).date(day)
  return thisYear.subtract((thisYear.unix() > now ? 1 : 0) - Number(years), 'year').unix()
}
