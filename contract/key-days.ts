import type { Call, PageAnswer, PageRequest, ValueOf } from './wire'

export const KEY_DAY_TYPE = { UNKNOWN: 0, BIRTHDAY: 1, ANNIVERSARY: 2, SCHEDULE: 3, MOOD: 4 } as const
export type KeyDayType = ValueOf<typeof KEY_DAY_TYPE>

export const REMINDER_TYPE = { UNKNOWN: 0, OFFLINE_PUSH: 1, ALARM_CLOCK: 2, SMS: 3, PHONE: 4 } as const
export type ReminderType = ValueOf<typeof REMINDER_TYPE>

/** `UNKNOWN` happens once. */
export const RECURRENT = { UNKNOWN: 0, DAILY: 1, WEEKLY: 2, MONTHLY: 3, YEARLY: 4 } as const
export type Recurrent = ValueOf<typeof RECURRENT>

export const TIME_DIRECTION = { UNKNOWN: 0, UPCOMING: 1, PAST: 2 } as const
export type TimeDirection = ValueOf<typeof TIME_DIRECTION>

/**
 * `UNKNOWN` is an ordinary key day, `PENDING` lacks information, `ANALYZED` waits to be confirmed: until then the service
 * reminds of it as it was and as it may be.
 */
export const KEY_DAY_AI_STATUS = { UNKNOWN: 0, ANALYZING: 1, PENDING: 2, ANALYZED: 3, FAILED: 4 } as const
export type KeyDayAiStatus = ValueOf<typeof KEY_DAY_AI_STATUS>

export const KEY_DAY_CATEGORY_TYPE = { UNKNOWN: 0, UPCOMING: 1, PAST: 2, IMPORTANT: 3 } as const
export type KeyDayCategoryType = ValueOf<typeof KEY_DAY_CATEGORY_TYPE>

export const DAY_TYPE = { SOLAR: 0, LUNAR: 1 } as const
export type DayType = ValueOf<typeof DAY_TYPE>

/** A flag that travels as a number. */
export type Bit = 0 | 1

export interface KeyDayReminder {
  /** -1 no reminder, 0 the same day, else so many days before. */
  advance_day?: number
  /** "HH:mm" */
  time?: string
  reminder_types?: ReminderType[]
}

export interface KeyDayTimeDisplay {
  date_text?: string
  time_text?: string
  interval_unit?: string
  /** Signed, counted in `interval_unit`. */
  internal_happen?: number
  time_direction?: TimeDirection
  last_happen_text?: string
}

export interface KeyDay {
  id?: string
  session_id?: string
  type?: KeyDayType
  title?: string
  content?: string
  location?: string
  day_type?: DayType
  /** "YYYY-MM-DD HH:mm:ss", local and Gregorian, for lunar days too. */
  start_time?: string
  end_time?: string
  recurrent?: Recurrent
  category?: { id?: string }
  reminder?: KeyDayReminder
  /** Never while `ANALYZED`: the card of a pinned one has no "确认". */
  is_pin?: boolean
  is_private?: Bit
  image_urls?: string[]
  ai_status?: KeyDayAiStatus
  time_display?: KeyDayTimeDisplay
}

export interface KeyDayCategory {
  id?: string
  name?: string
  type?: KeyDayCategoryType
}

export interface KeyDayListRequest extends PageRequest {
  is_private: Bit
  time_direction?: TimeDirection
  category_id?: string
}

export interface KeyDayPublishRequest {
  text: string
  is_private: Bit
  category_id?: string
  image_urls?: string[]
  session_id?: string
}

export interface KeyDayUpdateRequest {
  /** "" makes a new one. */
  id: string
  type: KeyDayType
  title: string
  content?: string
  location?: string
  start_time: string
  end_time?: string
  recurrent?: Recurrent
  image_urls?: string[]
  category_id?: string
  day_type?: DayType
  is_private?: Bit
  reminder?: KeyDayReminder
}

export interface KeyDayCalls {
  'key_days/list': Call<KeyDayListRequest, PageAnswer & { key_days?: KeyDay[] }>
  'key_days/without/confirm': Call<{ is_private: Bit }, { key_days?: KeyDay[] }>
  'key_days/info': Call<{ id: string; time_direction?: TimeDirection }, { key_day?: KeyDay; ask?: string }>
  'key_days/type': Call<object, { list?: { id?: KeyDayType; name?: string }[] }>
  'key_day/publish': Call<KeyDayPublishRequest, { id?: string; session_id?: string }>
  'key_day/update': Call<KeyDayUpdateRequest>
  'key_day/delete': Call<{ id: string }>
  'key_day/confirm_or_cancel': Call<{ id: string; is_confirm: boolean }>
  'key_day/is_pin/update': Call<{ id: string; is_pin: boolean }>
  'key_day/is_private/update': Call<{ id: string; is_private: Bit }>
  /** "" takes the key day out of its category. */
  'key_day/category/move': Call<{ id: string; category_id: string }>
}

export interface KeyDayCategoryCalls {
  'key_day/categories': Call<object, { categories?: KeyDayCategory[] }>
  'key_day/category/save': Call<{ id?: string; name: string }>
  'key_day/category/delete': Call<{ id: string }>
  'key_day/categories/sort': Call<{ ids: string[] }>
}
