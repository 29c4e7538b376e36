const CHINA_AHEAD = 8 * 60 * 60_000

/** A time in ms as the services count and word it, wherever the phone is: "2026-12-25T18:30:00.000Z". */
export const chinaTimeText = (time = Date.now()): string => new Date(time + CHINA_AHEAD).toISOString()
/** "YYYY-MM-DD" */
export const dayInChina = (time?: number): string => chinaTimeText(time).slice(0, 10)
