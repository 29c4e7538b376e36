import * as Wire from '@contract/key-days'
import { type FieldsOf, listOf, number, optional, type Reader, record, text } from '../answers'
import { dayInChina } from '../china-time'

/** Services may put "kd_" or "te_" before an id; they expect it without. */
export const normalizeKeyDayId = (id?: unknown): string => text(id).replace(/^(kd|te)_/, '')

/** One of the named numbers, or the fallback for all others. */
const oneOf = <Values extends Record<string, number>>(values: Values, fallback: Values[keyof Values]) =>
  ((value) => Object.values(values).find((known) => known === number(value)) ?? fallback) as Reader<
    Values[keyof Values]
  >

const readType = oneOf(Wire.KEY_DAY_TYPE, Wire.KEY_DAY_TYPE.UNKNOWN)
const readReminderType = oneOf(Wire.REMINDER_TYPE, Wire.REMINDER_TYPE.UNKNOWN)
const readTimeDirection = oneOf(Wire.TIME_DIRECTION, Wire.TIME_DIRECTION.UNKNOWN)

const readReminder = record({
  advance_day: number,
  time: (value) => text(value) || '10:00',
  reminder_types: (value) => listOf(readReminderType)(value).filter((type) => type),
} satisfies FieldsOf<Wire.KeyDayReminder>)

const readTimeDisplay = record({
  ...{ date_text: text, time_text: text, last_happen_text: text, time_direction: readTimeDirection },
  interval_unit: (value) => text(value) || '天',
  /** Missing if the service has not counted. */
  internal_happen: (value) => {
    const count = typeof value === 'string' && value.trim() ? Number(value) : value
    return typeof count === 'number' && Number.isFinite(count) ? count : undefined
  },
} satisfies FieldsOf<Wire.KeyDayTimeDisplay>)

const readCategoryId = record({ id: text })

export const readKeyDay = record({
  ...{ id: normalizeKeyDayId, session_id: text, type: readType },
  ...{ title: text, content: text, location: text, image_urls: listOf(text) },
  day_type: oneOf(Wire.DAY_TYPE, Wire.DAY_TYPE.SOLAR),
  ...{ start_time: text, end_time: text, recurrent: oneOf(Wire.RECURRENT, Wire.RECURRENT.UNKNOWN) },
  /** Missing if the key day is in no category. */
  category: optional(readCategoryId),
  /** Missing if there is no reminder. */
  reminder: optional(readReminder),
  ...{ is_pin: Boolean, is_private: (value) => number(value) === 1 },
  ai_status: oneOf(Wire.KEY_DAY_AI_STATUS, Wire.KEY_DAY_AI_STATUS.UNKNOWN),
  time_display: readTimeDisplay,
  /** The date of the answer, also in the cache: the service counts its intervals from there. */
  answered_on: (value) => text(value) || dayInChina(),
} satisfies FieldsOf<Wire.KeyDay> & { answered_on: Reader<string> })
export type KeyDay = ReturnType<typeof readKeyDay>
export type KeyDayReminder = ReturnType<typeof readReminder>

const readCategory = record({
  ...{ id: text, name: text },
  type: oneOf(Wire.KEY_DAY_CATEGORY_TYPE, Wire.KEY_DAY_CATEGORY_TYPE.UNKNOWN),
} satisfies FieldsOf<Wire.KeyDayCategory>)
export const readCategories = listOf(readCategory)
export type KeyDayCategory = ReturnType<typeof readCategory>

/** A page of key days, as it is shown and cached. */
export const readKeyDayListPage = record({
  keyDays: listOf(readKeyDay),
  nextCursor: text,
})
export type KeyDayListPage = ReturnType<typeof readKeyDayListPage>

/** Reads an answer with key days. Older services answer with the list alone. */
export function readKeyDayAnswer(answer: unknown): KeyDayListPage {
  const { key_days, next_cursor } = (answer ?? {}) as { key_days?: unknown[]; next_cursor?: unknown }
  const keyDays = listOf(readKeyDay)(Array.isArray(answer) ? answer : key_days)
  const nextCursor = text(next_cursor)
  return { keyDays, nextCursor: nextCursor === '0' ? '' : nextCursor }
}
