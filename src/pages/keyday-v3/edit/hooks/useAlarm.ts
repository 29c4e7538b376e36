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
    /** The entries that this phone has written, by key day. */
    keyday_alarms: Record<string, { entryId: string; entry: string }>
  }
}

/**
 * An alarm clock is an entry in the phone's calendar. It is written with the save, and replaced or removed when the key
 * day changes. What fails is tried again with the next save.
 */
export function useAlarm({ form, hasReminder }: KeyDayForm) {
  const { addToCalendar, removeFromCalendar, error } = useCalendar()

  function entryOf(keyDay: KeyDayEditForm) {
    const startTime = alarmTimeOf(keyDay)
    return {
      title: keyDay.isPrivate ? PRIVATE_TITLE : keyDay.title,
      ...{ startTime, endTime: startTime + ALARM_LENGTH, alarmMinutes: 0, recurrent: keyDay.recurrent },
    }
  }

  /** "asked": a dialog says what is missing. `id` is '' if nobody knows the new key day's. */
  return async function writeAlarm(id: string): Promise<'done' | 'failed' | 'asked'> {
    const alarms = storage.get('keyday_alarms') || {}
    const entry = entryOf(form)
    const willRing = entry.recurrent !== RECURRENT.UNKNOWN || entry.startTime > Date.now()
    const isWanted = hasReminder.value && form.reminderTypes.includes(REMINDER_TYPE.ALARM_CLOCK) && willRing
    const written = alarms[id]
    if (isWanted && written?.entry === JSON.stringify(entry)) return 'done'

    const outcome = () => (error.value ? 'failed' : 'asked')
    if (written) {
      const isRemoved = await withPermissionPrompt(() => removeFromCalendar(written.entryId))
      // Without an error it was gone already.
      if (!isRemoved && error.value) return 'failed'
      delete alarms[id]
      storage.set('keyday_alarms', alarms)
    }
    if (!isWanted) return 'done'
    const entryId = await withPermissionPrompt(() => addToCalendar(entry))
    if (!entryId) return outcome()
    if (id) storage.set('keyday_alarms', { ...alarms, [id]: { entryId, entry: JSON.stringify(entry) } })
    return 'done'
  }
}
