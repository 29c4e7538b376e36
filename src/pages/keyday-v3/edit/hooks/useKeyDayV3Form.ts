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
import { computed, reactive, ref, watch } from 'vue'
import { ALL_KEY_DAYS, timeDirectionOf } from '@/utils/key-day/calls'
import { advanceLabel, dateLabel, NO_REMINDER, RECURRENTS } from '@/utils/key-day/labels'
import type { KeyDay } from '@/utils/key-day/records'
import { stripLoneSurrogates } from '@/utils/text'
import { toastHelper } from '@/utils/toast'
import type { UploadMediaItem } from '@/utils/upload-media-item'

export const MAX_IMAGES = 9
const REMINDER_TIME = '10:00'
const FURTHEST_REMINDER = 30

const hours = Array.from({ length: 24 }, (_, hour) => String(hour))
const minutes = Array.from({ length: 60 }, (_, minute) => String(minute).padStart(2, '0'))
const advanceDays = Array.from({ length: FURTHEST_REMINDER + 2 }, (_, index) => index + NO_REMINDER)

export interface KeyDayEditForm {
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
  /** The text for the recognition. */
  aiText: string
  isPrivate: boolean
  /** A category, `ALL_KEY_DAYS`, or '' if nothing was chosen. */
  currentCategoryId: string
  images: UploadMediaItem[]
}

const emptyForm = (): KeyDayEditForm => ({
  ...{ id: '', sessionId: '', title: '', content: '', location: '', aiText: '' },
  ...{ type: KEY_DAY_TYPE.UNKNOWN, dayType: DAY_TYPE.SOLAR, date: '', endDate: '' },
  ...{ recurrent: RECURRENT.UNKNOWN, remindDays: NO_REMINDER, remindTime: REMINDER_TIME },
  ...{ reminderTypes: [REMINDER_TYPE.OFFLINE_PUSH], isPrivate: false, currentCategoryId: '', images: [] },
})

const copyOf = (form: KeyDayEditForm) => JSON.parse(JSON.stringify(form)) as KeyDayEditForm
const isEqual = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
const toServiceTime = (date: string) => dayjs(date).format('YYYY-MM-DD HH:mm:ss')

/** What the user fills in on the edit page, the texts that the page shows for it, and the request that saves it. */
export function useKeyDayV3Form() {
  const form = reactive(emptyForm())
  /** The form as it was last loaded. */
  let loaded = copyOf(form)
  /** The category of the key day before its changes here; undefined for a new one. */
  let openedIn: string | undefined
  /** Marks the missing date. */
  const shouldShowRequiredHints = ref(false)
  let isRecurrentChosen = false

  const isSchedule = computed(() => form.type === KEY_DAY_TYPE.SCHEDULE)
  const isBirthday = computed(() => form.type === KEY_DAY_TYPE.BIRTHDAY)
  /** The day alone counts. */
  const isWholeDay = computed(() => isBirthday.value || form.type === KEY_DAY_TYPE.ANNIVERSARY)
  const hasReminder = computed(() => form.remindDays !== NO_REMINDER)

  watch(isSchedule, () => {
    if (!isSchedule.value) form.endDate = ''
  })

  for (const name of ['title', 'content', 'location', 'aiText'] as const)
    watch(
      () => form[name],
      (text) => (form[name] = stripLoneSurrogates(text)),
    )

  const dateFormat = () => ({
    dayType: form.dayType,
    hasTime: isSchedule.value || form.type === KEY_DAY_TYPE.MOOD,
  })
  const titlePlaceholder = computed(() => {
    const name = isSchedule.value ? '日程' : isBirthday.value ? '生日' : '纪念日'
    return `请输入${name}名称`
  })
  const dateDisplay = computed(() => dateLabel(form.date, dateFormat()))
  const endDateDisplay = computed(() => dateLabel(form.endDate, dateFormat()))
  const recurrentDisplay = computed(() => RECURRENTS.find(({ value }) => value === form.recurrent)?.label)
  const remindDisplay = computed(
    () => advanceLabel(form.remindDays) + (hasReminder.value ? ` ${form.remindTime}` : ''),
  )

  /** The recognition also sets reminders that the wheel doesn't offer otherwise. */
  const remindDaysRange = computed(() => [...new Set([...advanceDays, form.remindDays])])
  const remindPickerRange = computed(() => [remindDaysRange.value.map(advanceLabel), hours, minutes])
  const remindPickerValue = computed(() => {
    const [hour = '', minute = ''] = form.remindTime.split(':')
    const rows = [
      remindDaysRange.value.indexOf(form.remindDays),
      hours.indexOf(String(Number(hour))),
      minutes.indexOf(minute),
    ]
    return rows.map((row) => Math.max(0, row))
  })

  function updateReminderFormByPicker([day = 0, hour = 0, minute = 0]: readonly number[]): void {
    form.remindDays = remindDaysRange.value[day] ?? 0
    form.remindTime = `${(hours[hour] ?? '0').padStart(2, '0')}:${minutes[minute] ?? '00'}`
  }

  function toggleReminderType(type: ReminderType): void {
    const others = form.reminderTypes.filter((chosen) => chosen !== type)
    if (!others.length) return toastHelper.showToast({ title: '请至少保留一种提醒方式' })
    form.reminderTypes = others.length < form.reminderTypes.length ? others : [...others, type]
  }

  function selectRecurrent(recurrent: Recurrent): void {
    isRecurrentChosen = true
    form.recurrent = recurrent
  }

  /** Birthdays and anniversaries come back each year. */
  function selectType(type: KeyDayType): void {
    form.type = type
    form.recurrent = isWholeDay.value ? RECURRENT.YEARLY : RECURRENT.UNKNOWN
  }

  /** For a new key day. Leaves alone what the user has already chosen. */
  function preselectType(type: KeyDayType): void {
    if (form.id || form.type) return
    const { recurrent } = form
    selectType(type)
    if (isRecurrentChosen) form.recurrent = recurrent
  }

  /** For a new key day. The app's own lists are no categories. */
  function preselect({ categoryId = '', isAll = false, isPrivate = false }): void {
    form.isPrivate = isPrivate
    form.currentCategoryId = isAll ? ALL_KEY_DAYS : timeDirectionOf(categoryId) ? '' : categoryId
  }

  /**
   * With `keepEdits`, fields that the user has changed since the last time stay as they are; with `keepTyped`, those
   * for which the key day has nothing.
   */
  function fillForm(keyDay: KeyDay, { keepEdits = false, keepTyped = false } = {}): void {
    const { reminder, type, category, ai_status } = keyDay
    const isSame = keyDay.id === form.id
    const next: KeyDayEditForm = {
      ...{ id: keyDay.id, sessionId: keyDay.session_id, title: keyDay.title },
      // While the service reads a sentence, that stands there.
      content: ai_status === KEY_DAY_AI_STATUS.ANALYZING ? '' : keyDay.content,
      ...{ location: keyDay.location, type: type || form.type, dayType: keyDay.day_type },
      date: keyDay.start_time,
      // Without an end the service keeps the start.
      endDate: type === KEY_DAY_TYPE.SCHEDULE && keyDay.end_time !== keyDay.start_time ? keyDay.end_time : '',
      recurrent: keyDay.recurrent,
      remindDays: reminder?.advance_day ?? NO_REMINDER,
      remindTime: reminder?.time ?? REMINDER_TIME,
      reminderTypes: reminder?.reminder_types.length ? reminder.reminder_types : emptyForm().reminderTypes,
      aiText: '',
      isPrivate: isSame ? form.isPrivate : keyDay.is_private,
      currentCategoryId: category?.id || (isSame ? form.currentCategoryId : ''),
      images: keyDay.image_urls
        .slice(0, MAX_IMAGES)
        .map((url, index) => ({ id: `init_${index}_${url}`, url, type: 'image' })),
    }
    const names = Object.keys(next) as (keyof KeyDayEditForm)[]
    const isKept = (name: keyof KeyDayEditForm) =>
      (keepEdits && !isEqual(form[name], loaded[name])) ||
      (keepTyped && name !== 'aiText' && next[name] === '')
    const kept = names.filter(isKept)
    loaded = copyOf(next)
    if (!keepTyped) openedIn = next.currentCategoryId
    Object.assign(form, next, Object.fromEntries(kept.map((name) => [name, form[name]])))
  }

  /** `image_urls` are the stored images. */
  const buildUpdateRequest = (image_urls: string[]): KeyDayUpdateRequest => ({
    id: form.id,
    type: form.type,
    title: form.title.trim(),
    content: form.content,
    location: form.location.trim(),
    start_time: toServiceTime(form.date),
    end_time: isSchedule.value ? toServiceTime(form.endDate || form.date) : undefined,
    recurrent: form.recurrent,
    image_urls,
    category_id: categoryId.value || undefined,
    day_type: form.dayType,
    is_private: form.isPrivate ? 1 : 0,
    reminder: hasReminder.value
      ? { advance_day: form.remindDays, time: form.remindTime, reminder_types: [...form.reminderTypes] }
      : undefined,
  })

  /** As the service knows it: '' for none. */
  const categoryId = computed(() => (form.currentCategoryId === ALL_KEY_DAYS ? '' : form.currentCategoryId))

  /** Whether the saved key day was in this category before. */
  const wasThere = () => openedIn === form.currentCategoryId

  return {
    ...{ form, categoryId, wasThere, shouldShowRequiredHints, isSchedule, isWholeDay, hasReminder },
    ...{ titlePlaceholder, dateDisplay, endDateDisplay, recurrentDisplay, remindDisplay },
    ...{ remindPickerRange, remindPickerValue, updateReminderFormByPicker, toggleReminderType },
    ...{ selectType, preselectType, selectRecurrent, preselect, fillForm, buildUpdateRequest },
  }
}
export type KeyDayForm = ReturnType<typeof useKeyDayV3Form>
