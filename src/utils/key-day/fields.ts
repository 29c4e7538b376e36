import {
  DAY_TYPE,
  type DayType,
  KEY_DAY_AI_STATUS,
  KEY_DAY_TYPE,
  type KeyDayType,
  type KeyDayUpdateRequest,
  RECURRENT,
  type Recurrent,
  REMINDER_TYPE,
  type ReminderType,
} from '@contract/key-days'
import dayjs from 'dayjs'
import type { UploadMediaItem } from '../upload-media-item'
import { ALL_KEY_DAYS } from './calls'
import { NO_REMINDER } from './labels'
import type { KeyDay } from './records'

/** What the form holds of a key day. */
export interface KeyDayFields {
  /** '' for a key day that isn't stored yet. */
  id: string
  /** The conversation with the recognition. */
  sessionId: string
  title: string
  content: string
  location: string
  type: KeyDayType
  /** The calendar in which the dates were chosen and are shown. */
  dayType: DayType
  /** Gregorian, also for lunar key days; '' for none. */
  date: string
  /** Only schedules have one. */
  endDate: string
  recurrent: Recurrent
  /** `NO_REMINDER`, or the number of days before. */
  remindDays: number
  remindTime: string
  /** In the order chosen; never empty. */
  reminderTypes: ReminderType[]
  isPrivate: boolean
  /** A category, `ALL_KEY_DAYS`, or '' if nothing was chosen. */
  currentCategoryId: string
  images: UploadMediaItem[]
}

const REMINDER_TIME = '10:00'

export const emptyFields = (): KeyDayFields => ({
  ...{ id: '', sessionId: '', title: '', content: '', location: '' },
  ...{ type: KEY_DAY_TYPE.UNKNOWN, dayType: DAY_TYPE.SOLAR, date: '', endDate: '' },
  ...{ recurrent: RECURRENT.UNKNOWN, remindDays: NO_REMINDER, remindTime: REMINDER_TIME },
  ...{ reminderTypes: [REMINDER_TYPE.OFFLINE_PUSH], isPrivate: false, currentCategoryId: '', images: [] },
})

export function fieldsOf(keyDay: KeyDay): KeyDayFields {
  const { type, category, reminder } = keyDay
  return {
    ...{ id: keyDay.id, sessionId: keyDay.session_id, title: keyDay.title },
    // While the service reads a sentence, that stands there.
    content: keyDay.ai_status === KEY_DAY_AI_STATUS.ANALYZING ? '' : keyDay.content,
    ...{ location: keyDay.location, type, dayType: keyDay.day_type, date: keyDay.start_time },
    // Without an end the service keeps the start.
    endDate: type === KEY_DAY_TYPE.SCHEDULE && keyDay.end_time !== keyDay.start_time ? keyDay.end_time : '',
    recurrent: keyDay.recurrent,
    remindDays: reminder?.advance_day ?? NO_REMINDER,
    remindTime: reminder?.time ?? REMINDER_TIME,
    reminderTypes: reminder?.reminder_types.length ? reminder.reminder_types : emptyFields().reminderTypes,
    ...{ isPrivate: keyDay.is_private, currentCategoryId: category?.id ?? '' },
    images: keyDay.image_urls.map((url, index) => ({ id: `init_${index}_${url}`, url, type: 'image' })),
  }
}

const toServiceTime = (date: string) => dayjs(date).format('YYYY-MM-DD HH:mm:ss')
const addressesOf = ({ images }: KeyDayFields) => images.map(({ url }) => url)

/** As the service knows it: '' for none. */
export const categoryIdOf = ({ currentCategoryId: id }: KeyDayFields): string =>
  id === ALL_KEY_DAYS ? '' : id

/** One comparable value for each field. Fields that belong together, like date and calendar, share one. */
export function versionOf(
  fields: KeyDayFields,
): Record<Exclude<keyof KeyDayFields, 'id' | 'sessionId'>, unknown> {
  const { content, type, recurrent, isPrivate, date, endDate, remindDays } = fields
  const times = [date, endDate].map((time) => time && toServiceTime(time))
  // The type decides whether there is an end.
  const time = [type, ...times, fields.dayType].join()
  const reminder =
    remindDays === NO_REMINDER ? '' : [remindDays, fields.remindTime, ...fields.reminderTypes].join()
  return {
    ...{ title: fields.title.trim(), content, location: fields.location.trim() },
    ...{ recurrent, isPrivate, currentCategoryId: categoryIdOf(fields) },
    ...{ type: time, date: time, endDate: time, dayType: time },
    ...{ remindDays: reminder, remindTime: reminder, reminderTypes: reminder },
    images: addressesOf(fields).join(),
  }
}

/** All images must be stored. */
export const toUpdateRequest = (fields: KeyDayFields): KeyDayUpdateRequest => ({
  id: fields.id,
  type: fields.type,
  title: fields.title.trim(),
  content: fields.content,
  location: fields.location.trim(),
  start_time: toServiceTime(fields.date),
  end_time: fields.type === KEY_DAY_TYPE.SCHEDULE ? toServiceTime(fields.endDate || fields.date) : undefined,
  recurrent: fields.recurrent,
  image_urls: addressesOf(fields),
  category_id: categoryIdOf(fields) || undefined,
  day_type: fields.dayType,
  is_private: fields.isPrivate ? 1 : 0,
  reminder:
    fields.remindDays === NO_REMINDER
      ? undefined
      : {
          advance_day: fields.remindDays,
          time: fields.remindTime,
          reminder_types: [...fields.reminderTypes],
        },
})
