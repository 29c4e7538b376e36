import { KEY_DAY_AI_STATUS, type KeyDayReminder, RECURRENT, REMINDER_TYPE } from '@contract/key-days'
import dayjs from 'dayjs'
import { withPermissionPrompt } from '@/hooks/permission'
import { useCalendar } from '@/hooks/use-calendar'
import { pause } from '@/kit/pause'
import { permissionState } from '@/kit/permissions'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { OWN_LIFE } from '@/utils/inheritance'
import { deleteKeyDay, fetchKeyDayInfo } from '@/utils/key-day/calls'

const ALARM_LENGTH = 30 * 60_000
const NOT_FOUND = 404
/** How long the service needs for a sentence, in ms. */
const READING_TIME = 3000
const MAX_TRIES = 10
/** Others may see the phone's calendar. */
const PRIVATE_TITLE = '重要日子提醒'

/** A key day of the service, or one that is sent to it. */
interface RemindingKeyDay {
  title: string
  start_time: string
  recurrent?: number
  is_private?: boolean | 0 | 1
  reminder?: KeyDayReminder
}

interface Alarm {
  userId: string
  /** '' if there is no entry yet. */
  entryId: string
  /** What was written, as JSON. */
  entry: string
  /** The key day has changed at the service, or is about to. */
  isOutdated?: boolean
}

declare module '@/kit/storage' {
  interface StoredValues {
    /** The entries that this phone has written, by key day. */
    keyday_alarms: Record<string, Alarm>
  }
}

/** When the alarm clock of a key day rings first, in ms. */
export function alarmTimeOf(date: string, { advance_day = 0, time = '' }: KeyDayReminder): number {
  const [hour = 0, minute = 0] = time.split(':').map(Number)
  return dayjs(date).startOf('day').subtract(advance_day, 'day').hour(hour).minute(minute).valueOf()
}

export const hasAlarm = ({ reminder }: Pick<RemindingKeyDay, 'reminder'>): boolean =>
  reminder?.reminder_types?.includes(REMINDER_TYPE.ALARM_CLOCK) ?? false

/** Undefined if no alarm will ring. */
function entryOf(keyDay: RemindingKeyDay) {
  const { title, start_time, recurrent = RECURRENT.UNKNOWN, is_private, reminder = {} } = keyDay
  if (!hasAlarm(keyDay)) return undefined
  const startTime = alarmTimeOf(start_time, reminder)
  if (recurrent === RECURRENT.UNKNOWN && startTime <= Date.now()) return undefined
  return {
    title: is_private ? PRIVATE_TITLE : title,
    ...{ startTime, endTime: startTime + ALARM_LENGTH, alarmMinutes: 0, recurrent },
  }
}

const readAlarms = () => storage.get('keyday_alarms') || {}
const ownId = () => useUserStore().userInfo?.id ?? ''
const keepAlarm = (id: string, alarm: Omit<Alarm, 'userId'>) =>
  storage.set('keyday_alarms', { ...readAlarms(), [id]: { ...alarm, userId: ownId() } })
const outdatedAlarms = () =>
  Object.entries(readAlarms()).filter(([, { isOutdated, userId }]) => isOutdated && userId === ownId())

/**
 * To be called when the service may change a key day. `mayBeNew` if that can set an alarm too: in a sentence the user
 * can ask for one.
 */
export function expectNewAlarm(id: string, { mayBeNew = false } = {}): void {
  const alarm = readAlarms()[id] ?? (mayBeNew && id ? { entryId: '', entry: '' } : undefined)
  if (alarm) keepAlarm(id, { ...alarm, isOutdated: true })
}

const mayWrite = async () => (await permissionState('calendar')) === 'granted'
let isRenewing = false

/**
 * An alarm clock is an entry in the phone's calendar. It follows the key day: replaced when that changes, removed when
 * it goes. What fails is tried again with the next save.
 */
export function useKeyDayAlarms() {
  const { addToCalendar, removeFromCalendar, error } = useCalendar()

  /** Returns whether there is none left. */
  async function removeAlarm(id: string): Promise<boolean> {
    const alarm = readAlarms()[id]
    if (!alarm) return true
    const { entryId } = alarm
    const isRemoved = !entryId || (await withPermissionPrompt(() => removeFromCalendar(entryId)))
    // Else it was gone already.
    if (!isRemoved && (error.value || !(await mayWrite()))) {
      keepAlarm(id, { ...alarm, isOutdated: true })
      return false
    }
    const { [id]: _removed, ...others } = readAlarms()
    storage.set('keyday_alarms', others)
    return true
  }

  /** "asked": a dialog says what is missing. `id` is '' if nobody knows the new key day's. */
  async function writeAlarm(id: string, keyDay: RemindingKeyDay): Promise<'done' | 'failed' | 'asked'> {
    const entry = entryOf(keyDay)
    const written = readAlarms()[id]
    if (entry && written?.entry === JSON.stringify(entry)) {
      keepAlarm(id, { ...written, isOutdated: false })
      return 'done'
    }
    const failure = () => (error.value ? 'failed' : 'asked')
    if (!(await removeAlarm(id))) return failure()
    if (!entry) return 'done'
    const entryId = await withPermissionPrompt(() => addToCalendar(entry))
    if (!entryId) return failure()
    if (id) keepAlarm(id, { entryId, entry: JSON.stringify(entry) })
    return 'done'
  }

  /** Lets the alarms follow what the service has made of their key days. */
  async function renewOutdatedAlarms(): Promise<void> {
    if (isRenewing) return
    isRenewing = true
    for (let tries = 0; tries < MAX_TRIES && outdatedAlarms().length; tries++) {
      if (tries) await pause(READING_TIME)
      for (const [id, { entryId }] of outdatedAlarms()) {
        // Nobody has tapped: no dialog may ask for it now.
        if (entryId && !(await mayWrite())) continue
        const [failure, answer] = await fetchKeyDayInfo(id, undefined, { isShowToast: false, ...OWN_LIFE })
        const { key_day } = answer ?? {}
        if (failure?.code === NOT_FOUND) await removeAlarm(id)
        else if (key_day?.ai_status === KEY_DAY_AI_STATUS.UNKNOWN) await writeAlarm(id, key_day)
      }
    }
    isRenewing = false
  }

  function followAlarm(id: string, options?: { mayBeNew: boolean }): void {
    expectNewAlarm(id, options)
    void renewOutdatedAlarms()
  }

  /** Returns whether the key day is gone: also if it was deleted before, here or on another phone. */
  async function deleteWithAlarm(id: string): Promise<boolean> {
    const isGone = await deleteKeyDay(id)
    if (isGone) await removeAlarm(id)
    else followAlarm(id)
    return isGone
  }

  return { writeAlarm, followAlarm, renewOutdatedAlarms, deleteWithAlarm }
}
