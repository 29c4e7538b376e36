/** Smaller numbers are seconds. */
const MIN_MILLISECONDS = 1e10

/** Reads seconds, milliseconds or a date, in ms; undefined if it is none. */
export function readTime(value = ''): number | undefined {
  const time = Number(value)
  if (time > 0) return time < MIN_MILLISECONDS ? time * 1000 : time
  return Date.parse(value) || undefined
}

/** When the server answered, by its own clock, in ms. */
export function serverTimeOf(header: Record<string, string>): number {
  const find = (name: string) => Object.entries(header).find(([key]) => key.toLowerCase() === name)?.[1]
  return readTime(find('x-server-timestamp')) ?? readTime(find('date')) ?? Date.now()
}
