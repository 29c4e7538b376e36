import dayjs from 'dayjs'

/**
 * Reads what a service has answered, once, in the function that calls it. Afterwards texts are texts, numbers are
 * numbers and lists are lists, whatever was missing, null or written as another type; nobody needs a fallback again.
 * What the app has stored is read the same way, because an older version may have written it.
 *
 *   const readTag = record({ id: text, name: text, is_inherit: flag } satisfies FieldsOf<Wire.MomentTag>)
 *   export type MomentTag = ReturnType<typeof readTag>
 *
 *   export const fetchTags = (options: CallOptions) =>
 *     call('moment/tags', {}, options, record({ tags: listOf(readTag) }))
 */
export type Reader<T> = (value: unknown) => T

/** Makes the compiler find missing and misspelled fields. */
export type FieldsOf<Answer> = { [Name in keyof Answer]-?: Reader<unknown> }

export const text: Reader<string> = (value) =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''

/** 0 for what is no number. */
export const number: Reader<number> = (value) => Number(value) || 0

/** For true and false alone: fields that hold 1 or 0 are read with `number`. */
export const flag: Reader<boolean> = (value) => value === true

/** Smaller times are in seconds, others in milliseconds. */
const MILLISECONDS_FROM = 10_000_000_000

/** Seconds since 1970, from seconds, milliseconds or a date in local time; 0 for what is none of them. */
export const time: Reader<number> = (value) => {
  const given = number(value)
  if (given) return Math.abs(given) < MILLISECONDS_FROM ? given : given / 1000
  return (typeof value === 'string' && dayjs(value).unix()) || 0
}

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
export const record = <Fields extends Record<string, Reader<unknown>>>(fields: Fields) => {
  const readers = Object.entries(fields)
  return (value?: unknown): { [Name in keyof Fields]: ReturnType<Fields[Name]> } => {
    const read: Record<string, unknown> = typeof value === 'object' ? { ...value } : {}
    for (const [name, readField] of readers) read[name] = readField(read[name])
    return read as { [Name in keyof Fields]: ReturnType<Fields[Name]> }
  }
}
