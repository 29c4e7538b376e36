/**
 * Reads what a service has answered, once, in the function that calls it. Afterwards texts are texts, numbers are
 * numbers and lists are lists, whatever was missing, null or written as another type; nobody needs a fallback again.
 *
 *   const readTopic = record({ id: text, name: text, moment_count: number, is_follow: flag })
 *   export type Topic = ReturnType<typeof readTopic>
 *
 *   const [error, data] = await call('topics', query, { isShowToast: false })
 *   return data && { items: listOf(readTopic)(data.topics), next: data.next_cursor }
 */
export type Reader<T> = (value: unknown) => T

export const text: Reader<string> = (value) =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''

/** 0 for what is no number. */
export const number: Reader<number> = (value) => Number(value) || 0

export const flag: Reader<boolean> = (value) => value === true

/** For a field whose absence means something. */
export const optional =
  <T>(read: Reader<T>): Reader<T | undefined> =>
  (value) =>
    value === undefined || value === null ? undefined : read(value)

export const listOf =
  <T>(read: Reader<T>): Reader<T[]> =>
  (value) =>
    Array.isArray(value) ? value.filter((item) => item !== null && item !== undefined).map(read) : []

/** Fields that are not named stay in the record as they came, for services that want them back. */
export const record =
  <Fields extends Record<string, Reader<unknown>>>(
    fields: Fields,
  ): Reader<{ [Name in keyof Fields]: ReturnType<Fields[Name]> }> =>
  (value) => {
    const given = (typeof value === 'object' && value !== null ? value : {}) as Record<string, unknown>
    const read = Object.entries(fields).map(([name, readField]) => [name, readField(given[name])])
    return { ...given, ...Object.fromEntries(read) }
  }
