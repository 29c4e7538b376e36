import { RECURRENT, REMINDER_TYPE } from '@contract/key-days'
import dayjs from 'dayjs'
import { useCalendar } from '@/hooks/use-calendar'
import { withPickerGuard } from '@/store/modules/app-lock'
import type { KeyDayEditForm, KeyDayForm } from './useKeyDayV3Form'

const ALARM_LENGTH = 30 * 60_000
/** Others may see the phone's calendar. */
const PRIVATE_TITLE = '重要日子提醒'

/** When the alarm clock of the key day rings first, in ms. */
export function alarmTimeOf({ date, remindDays, remindTime }: KeyDayEditForm): number {
  const [hour = 0, minute = 0] = remindTime.split(':').map(Number)
  return dayjs(date).startOf('day').subtract(remindDays, 'day').hour(hour).minute(minute).valueOf()
}

/**
 * An alarm clock is an entry in the phone's calendar. It is written with the save, with the dates that were saved, and
 * again only if something of it has changed.
 */
export function useAlarm({ form, hasReminder, loadedForm }: KeyDayForm) {
  const { addToCalendar } = useCalendar()

  const entryOf = (keyDay: KeyDayEditForm) => {
    const startTime = alarmTimeOf(keyDay)
    return {
      title: keyDay.isPrivate ? PRIVATE_TITLE : keyDay.title,
      ...{ startTime, endTime: startTime + ALARM_LENGTH, alarmMinutes: 0, recurrent: keyDay.recurrent },
    }
  }
  const hasAlarm = ({ reminderTypes }: KeyDayEditForm) => reminderTypes.includes(REMINDER_TYPE.ALARM_CLOCK)

  return async function writeAlarm(): Promise<void> {
    const entry = entryOf(form)
    const before = loadedForm()
    const isWritten = hasAlarm(before) && JSON.stringify(entryOf(before)) === JSON.stringify(entry)
    const willRing = entry.recurrent !== RECURRENT.UNKNOWN || entry.startTime > Date.now()
    if (hasAlarm(form) && hasReminder.value && willRing && !isWritten)
      await withPickerGuard(() => addToCalendar(entry))
  }
}
