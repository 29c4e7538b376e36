import dayjs from 'dayjs'
import utc from 'dayjs/plugin/utc.js'

dayjs.extend(utc)

/** Seconds. */
export const CHINA_OFFSET = 8 * 3600

/** A time as people in China read it on the clock. */
export const local = (seconds: number) => dayjs.unix(seconds).utcOffset(CHINA_OFFSET / 60)
