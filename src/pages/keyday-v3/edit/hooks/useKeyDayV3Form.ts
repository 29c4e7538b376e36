import {
  KEY_DAY_TYPE,
  type KeyDayType,
  type KeyDayUpdateRequest,
  RECURRENT,
  type Recurrent,
  type ReminderType,
} from '@contract/key-days'
import { computed, reactive, ref, watch } from 'vue'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { ALL_KEY_DAYS, timeDirectionOf } from '@/utils/key-day/calls'
import {
  categoryIdOf,
  emptyFields,
  fieldsOf,
  type KeyDayFields,
  toUpdateRequest,
  versionOf,
} from '@/utils/key-day/fields'
import { advanceLabel, dateLabel, NO_REMINDER, RECURRENTS } from '@/utils/key-day/labels'
import type { KeyDay } from '@/utils/key-day/records'
import { arrivedVersions, lastKnownVersion, takeOverChanges } from '@/utils/save-questions'
import { stripLoneSurrogates } from '@/utils/text'
import { toastHelper } from '@/utils/toast'
import type { UploadMediaItem } from '@/utils/upload-media-item'

export const MAX_IMAGES = 9
const KEPT_IF_NOT_FOUND = ['sessionId', 'title', 'currentCategoryId'] as const
const FURTHEST_REMINDER = 30

const hours = Array.from({ length: 24 }, (_, hour) => String(hour))
const minutes = Array.from({ length: 60 }, (_, minute) => String(minute).padStart(2, '0'))
const advanceDays = Array.from({ length: FURTHEST_REMINDER + 2 }, (_, index) => index + NO_REMINDER)

const isWholeDayType = (type: KeyDayType) =>
  type === KEY_DAY_TYPE.BIRTHDAY || type === KEY_DAY_TYPE.ANNIVERSARY
/** Birthdays and anniversaries come back each year. */
const usualRecurrentOf = (type: KeyDayType): Recurrent =>
  isWholeDayType(type) ? RECURRENT.YEARLY : RECURRENT.UNKNOWN

export interface KeyDayEditForm extends KeyDayFields {
  /** The text for the recognition. */
  aiText: string
}

/** What the user fills in on the edit page, the texts that the page shows for it, and the request that saves it. */
export function useKeyDayV3Form() {
  const uploads = useUploadTaskStore()
  const form = reactive<KeyDayEditForm>({ ...emptyFields(), aiText: '' })
  /** What the service had when it was last asked. */
  let loaded = emptyFields()
  /** Sent without an answer: the service may have it. */
  const sent: KeyDayFields[] = []
  /** The category of the key day before its changes here; undefined for a new one. */
  let openedIn: string | undefined
  /** Marks the missing date. */
  const shouldShowRequiredHints = ref(false)
  let isRecurrentChosen = false

  const isSchedule = computed(() => form.type === KEY_DAY_TYPE.SCHEDULE)
  const isBirthday = computed(() => form.type === KEY_DAY_TYPE.BIRTHDAY)
  /** The day alone counts. */
  const isWholeDay = computed(() => isWholeDayType(form.type))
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

  function selectType(type: KeyDayType): void {
    form.type = type
    form.recurrent = usualRecurrentOf(type)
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

  /** The web address, as soon as it is uploaded. */
  const addressOf = ({ id, url }: UploadMediaItem) => uploads.getTask(id)?.url || url
  const written = (): KeyDayFields => ({
    ...form,
    images: form.images.map((image) => ({ ...image, url: addressOf(image) })),
  })
  const hasImage = ({ images }: KeyDayFields, image: UploadMediaItem) =>
    images.some(({ url }) => url === addressOf(image))

  /** A key day without a type counts as one of the type that the form showed when it was loaded. */
  function shownFieldsOf(keyDay: KeyDay, shownType = loaded.type): KeyDayFields {
    const fields = fieldsOf(keyDay)
    if (fields.type) return fields
    return { ...fields, type: shownType, recurrent: fields.recurrent || usualRecurrentOf(shownType) }
  }

  /** With `keepTyped`, what the user has entered stays where a sentence says nothing of it. */
  function fillForm(keyDay: KeyDay, { keepTyped = false } = {}): void {
    const typed = { ...form }
    const { content: before, location } = loaded
    loaded = shownFieldsOf(keyDay, form.type)
    Object.assign(form, loaded, { aiText: '' })
    if (!keepTyped) return void (openedIn = loaded.currentCategoryId)
    for (const name of KEPT_IF_NOT_FOUND) form[name] ||= typed[name]
    // A sentence names no place, and only adds to the notes.
    if (typed.location !== location) form.location = typed.location
    if (typed.content !== before) {
      const added = loaded.content.replace(before, '').replace(/^[\s，]+/, '')
      form.content = [typed.content, added].filter(Boolean).join('\n')
    }
    const { date, endDate, dayType } = typed
    if (!loaded.date) Object.assign(form, { date, endDate, dayType })
    form.isPrivate ||= typed.isPrivate
  }

  /** Takes over what was changed elsewhere since. Returns false if the user has changed the same differently. */
  function takeOver(keyDay: KeyDay): boolean {
    const stored = shownFieldsOf(keyDay)
    const known = { loaded, sent, stored }
    const before = lastKnownVersion(known, versionOf)
    const had = [loaded, before, ...arrivedVersions(known, versionOf)]
    const wasStored = (image: UploadMediaItem) => had.some((version) => hasImage(version, image))
    // Images are compared one by one: both phones may have added and removed some.
    const here = written()
    const images = [
      ...form.images.filter((image) => hasImage(stored, image) || !wasStored(image)),
      ...stored.images.filter((image) => !wasStored(image) && !hasImage(here, image)),
    ]
    Object.assign(form, { id: stored.id, sessionId: stored.sessionId, images })
    const versions = { loaded: before, sent, stored: { ...stored, images } }
    const repetitions = [form, before, ...sent].map((version) => ({ version, recurrent: version.recurrent }))
    const isFree = takeOverChanges<KeyDayFields>(form, versions, versionOf)
    // The repetition belongs to the type: without the other phone's type it isn't taken over either.
    if (!isFree && form.type !== stored.type)
      for (const { version, recurrent } of repetitions) version.recurrent = recurrent
    // What both have changed is asked about again.
    loaded = isFree ? stored : { ...before, images: stored.images }
    openedIn = stored.currentCategoryId
    return isFree
  }

  /** To be called when the user overwrites this version: from then on only later changes count. */
  const noteSeen = (keyDay: KeyDay) => void (loaded = shownFieldsOf(keyDay))

  /** The key day was deleted elsewhere, and with it the files of its images. The rest becomes a new one. */
  function beginAnew(): void {
    const images = form.images.filter((image) => !hasImage(loaded, image))
    Object.assign(form, { id: '', sessionId: '', images })
    loaded = emptyFields()
    openedIn = undefined
  }

  /** Whether anything was entered that a sentence for the recognition doesn't take along. */
  const hasUnsavedEntries = () =>
    (['title', 'content', 'location', 'date'] as const).some((name) => form[name] !== loaded[name])

  /** To be called when a save had no answer. */
  const noteSent = () => void sent.push(written())

  const buildUpdateRequest = (): KeyDayUpdateRequest => toUpdateRequest(written())

  const categoryId = computed(() => categoryIdOf(form))

  /** Whether the saved key day was in this category before. */
  const wasThere = () => openedIn === form.currentCategoryId

  return {
    ...{ form, categoryId, wasThere, shouldShowRequiredHints, isSchedule, isWholeDay, hasReminder },
    ...{ titlePlaceholder, dateDisplay, endDateDisplay, recurrentDisplay, remindDisplay },
    ...{ remindPickerRange, remindPickerValue, updateReminderFormByPicker, toggleReminderType },
    ...{ selectType, preselectType, selectRecurrent, preselect },
    ...{ fillForm, takeOver, beginAnew, noteSeen, noteSent, hasUnsavedEntries, buildUpdateRequest },
  }
}
export type KeyDayForm = ReturnType<typeof useKeyDayV3Form>
