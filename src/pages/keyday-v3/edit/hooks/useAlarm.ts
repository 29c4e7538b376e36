import { RECURRENT, REMINDER_TYPE } from '@contract/key-days'
import dayjs from 'dayjs'
import { withPermissionPrompt } from '@/hooks/permission'
import { useCalendar } from '@/hooks/use-calendar'
import { storage } from '@/kit/storage'
import type { KeyDayEditForm, KeyDayForm } from './useKeyDayV3Form'

const ALARM_LENGTH = 30 * 60_000
/** Others may see the phone's calendar. */
const PRIVATE_TITLE = '重要日子提醒'

/** When the alarm clock of the key day rings first, in ms. */
export function alarmTimeOf({ date, remindDays, remindTime }: KeyDayEditForm): number {
  const [hour = 0, minute = 0] = remindTime.split(':').map(Number)
  return dayjs(date).startOf('day').subtract(remindDays, 'day').hour(hour).minute(minute).valueOf()
}

declare module '@/kit/storage' {
  interface StoredValues {
    /** The ids of the entries that this phone has written, by what they say. */
    keyday_alarm_entries: Record<string, string>
  }
}

/**
 * An alarm clock is an entry in the phone's calendar. It is written with the save, and replaced or removed when the key
 * day changes. Entries that couldn't be written are tried again with the next save.
 */
export function useAlarm({ form, hasReminder, loadedForm }: KeyDayForm) {
  const { addToCalendar, removeFromCalendar } = useCalendar()

  const entryOf = (keyDay: KeyDayEditForm) => {
    const startTime = alarmTimeOf(keyDay)
    return {
      title: keyDay.isPrivate ? PRIVATE_TITLE : keyDay.title,
      ...{ startTime, endTime: startTime + ALARM_LENGTH, alarmMinutes: 0, recurrent: keyDay.recurrent },
    }
  }

  /** Returns false if the alarm couldn't be written; a dialog may have said why. */
  return async function writeAlarm(): Promise<boolean> {
    const entries = storage.get('keyday_alarm_entries') || {}
    const entry = entryOf(form)
    const [key, formerKey] = [entry, entryOf(loadedForm())].map((one) => JSON.stringify(one)) as [
      string,
      string,
    ]
    const willRing = entry.recurrent !== RECURRENT.UNKNOWN || entry.startTime > Date.now()
    const isWanted = hasReminder.value && form.reminderTypes.includes(REMINDER_TYPE.ALARM_CLOCK) && willRing

    const formerId = isWanted && key === formerKey ? undefined : entries[formerKey]
    if (formerId) {
      await withPermissionPrompt(() => removeFromCalendar(formerId))
      delete entries[formerKey]
    }

    const isMissing = isWanted && !entries[key]
    const id = isMissing ? await withPermissionPrompt(() => addToCalendar(entry)) : undefined
    if (id) entries[key] = id
    storage.set('keyday_alarm_entries', entries)
    return !isMissing || id !== undefined
  }
}
