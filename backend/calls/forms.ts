/**
 * Forms of request fields. Each reads one value as it came over the wire and gives it in the type that the handler
 * works with, or refuses the call; a missing text is empty, a missing flag false, a missing list empty.
 */
import { badForm, refuse } from './refusal'

export type Form<T> = (value: unknown) => T
export type Forms = Record<string, Form<unknown>>
export type Read<F extends Forms> = { [Field in keyof F]: ReturnType<F[Field]> }

/** `undefined` for a text that is no JSON. */
export function parseJson(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}

const isMissing = (value: unknown) => value === undefined || value === null

/** Kept as sent; halves of a character, which no store or screen can hold, are dropped. */
export const textUpTo =
  (longest: number): Form<string> =>
  (value) => {
    if (isMissing(value)) return ''
    if (typeof value !== 'string') throw badForm()
    if (value.length > longest) refuse(`内容最多${longest}个字`)
    return value.replace(/\p{Surrogate}/gu, '')
  }

export const text = textUpTo(20_000)

/** What others are shown in every list: a name, an address. */
export const line = textUpTo(1000)

export const id: Form<string> = (value) => text(value) || refuse('缺少内容编号')

/** A text that must say something, in at most `longest` characters. */
export const wording =
  (what: string, longest: number): Form<string> =>
  (value) => {
    const trimmed = text(value).trim()
    if (!trimmed) refuse(`请输入${what}`)
    if ([...trimmed].length > longest) refuse(`${what}最多${longest}个字`)
    return trimmed
  }

export const flag: Form<boolean> = (value) => {
  if (isMissing(value)) return false
  if (typeof value !== 'boolean') throw badForm()
  return value
}

/** A number, or the same as digits. */
export const number: Form<number> = (value) => {
  const read = typeof value === 'string' && value.trim() ? Number(value) : value
  if (typeof read !== 'number' || !Number.isFinite(read)) throw badForm()
  return read
}

export const oneOf = <T extends string | number>(values: Record<string, T> | readonly T[]): Form<T> => {
  const known = Object.values(values)
  return (value) => {
    if (!known.includes(value as T)) throw badForm()
    return value as T
  }
}

export const list =
  <T>(form: Form<T>, longest = 1000): Form<T[]> =>
  (value) => {
    if (isMissing(value)) return []
    if (!Array.isArray(value)) throw badForm()
    if (value.length > longest) refuse(`最多${longest}项`)
    return value.map(form)
  }

/** Takes the fields that it knows and drops all others. */
export const record =
  <F extends Forms>(forms: F): Form<Read<F>> =>
  (value) => {
    if (typeof value !== 'object' || value === null || Array.isArray(value)) throw badForm()
    const fields = value as Record<string, unknown>
    return Object.fromEntries(
      Object.entries(forms).map(([field, form]) => [field, form(fields[field])]),
    ) as Read<F>
  }

/** `undefined` when the field is missing. */
export const maybe =
  <T>(form: Form<T>): Form<T | undefined> =>
  (value) =>
    isMissing(value) ? undefined : form(value)

export const phone: Form<string> = (value) =>
  /^1\d{10}$/.test(text(value)) ? text(value) : refuse('请输入正确的手机号')

export const email: Form<string> = (value) =>
  /^[^\s@]+@[^\s@.]+(\.[^\s@.]+)+$/.test(text(value)) ? text(value) : refuse('请输入正确的邮箱')

/** The two fields of every paged list. */
export const paged = {
  cursor: (value: unknown) => (value === 0 ? '' : text(value)),
  limit: (value: unknown) => (value ? Math.min(Math.max(Math.trunc(number(value)), 1), 100) : 10),
}
