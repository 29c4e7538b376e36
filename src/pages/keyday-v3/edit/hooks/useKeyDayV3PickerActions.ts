/*
 * Connects the key day form to the app's shared picker: the click handlers hide the keyboard,
 * await the picker and write a usable answer back into the form. An answer of another kind leaves
 * the form as it was. Both date handlers go through one helper for colour and day type, and they
 * keep a schedule's end from lying before its start. Switching reminder types opens no picker, but
 * an alarm clock is only switched on once the form can support it.
 */
import { DAY_TYPE, type DayType, REMINDER_TYPE, type ReminderType } from '@contract/key-days'
import dayjs from 'dayjs'
import { alarmTimeOf } from '@/hooks/key-day/alarms'
import { useGlobalPicker } from '@/hooks/use-global-picker'
import { useThisPage } from '@/hooks/useThisPage'
import * as keyboard from '@/kit/keyboard'
import { ALL_KEY_DAYS } from '@/utils/key-day/calls'
import type { KeyDayCategory } from '@/utils/key-day/records'
import {
  PICKER_COLOUR,
  type PickerOptions,
  type PickerResult,
  PRIVATE_PICKER_COLOUR,
} from '@/utils/picker/options'
import { toastHelper } from '@/utils/toast'
import type { KeyDayForm } from './useKeyDayV3Form'

const REMINDER_COLOUR = '#43abf0'
/** Until then the picker still covers a toast. */
const TOAST_DELAY = 300

const isBefore = (one: string, other: string) => dayjs(one).isBefore(dayjs(other))

/**
 * A bare string counts as a solar date, while an object brings its own day type. Numbers, lists
 * and undefined become undefined, which callers take as no choice.
 */
function readDate(answer: PickerResult | undefined): { value: string; dayType: DayType } | undefined {
  if (typeof answer === 'string') return { value: answer, dayType: DAY_TYPE.SOLAR }
  return typeof answer === 'object' && 'value' in answer ? answer : undefined
}

/** Lets the user choose what isn't typed. */
export function useKeyDayV3PickerActions(keyDay: KeyDayForm) {
  const { form, isSchedule, isWholeDay, hasReminder } = keyDay
  const { openGlobalPicker } = useGlobalPicker()
  const page = useThisPage()

  async function pickDate(options: PickerOptions) {
    keyboard.hide()
    const themeColor = form.isPrivate ? PRIVATE_PICKER_COLOUR : PICKER_COLOUR
    // The options are spread last, so a caller can override the defaults before them.
    return readDate(await openGlobalPicker({ lunar: true, dayType: form.dayType, themeColor, ...options }))
  }

  function explain(title: string): void {
    // The page is checked when the timer fires, so leaving within those 300 ms suppresses the
    // toast.
    setTimeout(() => page.isOpen() && toastHelper.showToast({ title, duration: 1500 }), TOAST_DELAY)
  }

  async function onDateClick(): Promise<void> {
    const chosen = await pickDate({
      title: '选择时间',
      mode: isWholeDay.value ? 'date' : 'datetime',
      value: form.date,
      allowDayTypeSwitch: true,
    })
    if (!chosen) return
    // The lunar wheels also answer with an hour that isn't shown.
    form.date = isWholeDay.value ? chosen.value.slice(0, 10) : chosen.value
    form.dayType = chosen.dayType
    // The comparison is strict: with an end of 10:00, a new start of 10:00 keeps it and 10:01
    // clears it.
    if (!isSchedule.value || !form.endDate || !isBefore(form.endDate, form.date)) return
    form.endDate = ''
    explain('结束时间已重置，不可早于开始时间')
  }

  async function onEndDateClick(): Promise<void> {
    const chosen = await pickDate({
      title: '选择结束时间',
      mode: 'datetime',
      value: form.endDate || form.date,
      allowDayTypeSwitch: false,
    })
    if (!chosen) return
    // A refused end time leaves the previous one in the form.
    if (form.date && isBefore(chosen.value, form.date)) explain('结束时间不可早于开始时间')
    else form.endDate = chosen.value
  }

  async function onCategoryClick(categories: KeyDayCategory[]): Promise<void> {
    keyboard.hide()
    // The extra first row shifts the indexes, so the range, the preselection and the answer must
    // all use this list: the second category is row 2. An unknown category gives -1, which is
    // raised to row 0.
    const rows = [{ id: ALL_KEY_DAYS, name: '全部' }, ...categories]
    const row = await openGlobalPicker({
      title: '选择分类',
      mode: 'selector',
      range: rows.map(({ name }) => name),
      value: Math.max(
        0,
        rows.findIndex(({ id }) => id === form.currentCategoryId),
      ),
    })
    // Row 0 is a valid choice, hence the type check instead of a truthiness check.
    if (typeof row === 'number') form.currentCategoryId = rows[row]?.id ?? ''
  }

  async function toggleRemindPicker(): Promise<void> {
    keyboard.hide()
    const rows = await openGlobalPicker({
      title: '提醒时间',
      mode: 'multiSelector',
      range: keyDay.remindPickerRange.value,
      value: keyDay.remindPickerValue.value,
      themeColor: form.isPrivate ? PRIVATE_PICKER_COLOUR : REMINDER_COLOUR,
    })
    if (Array.isArray(rows)) keyDay.updateReminderFormByPicker(rows as number[])
  }

  function onReminderTypeToggle(type: ReminderType): void {
    const isNewAlarm = type === REMINDER_TYPE.ALARM_CLOCK && !form.reminderTypes.includes(type)
    // Switching an alarm off, or toggling another type, needs none of the checks below.
    if (!isNewAlarm) return keyDay.toggleReminderType(type)
    if (!form.title.trim()) return toastHelper.showToast({ title: '先填写名称' })
    if (!hasReminder.value || !dayjs(form.date).isValid())
      return toastHelper.showToast({ title: '先设置提醒时间' })
    const reminder = { advance_day: form.remindDays, time: form.remindTime }
    // A recurring key day passes even if the time computed from its date is over.
    if (!form.recurrent && alarmTimeOf(form.date, reminder) < Date.now())
      return toastHelper.showToast({ title: '提醒时间已过' })
    keyDay.toggleReminderType(type)
  }

  return { onDateClick, onEndDateClick, onCategoryClick, toggleRemindPicker, onReminderTypeToggle }
}
