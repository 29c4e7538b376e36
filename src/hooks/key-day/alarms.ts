import { NOT_FOUND } from '@contract/envelope'
import {
  KEY_DAY_AI_STATUS as STATUS,
  type KeyDayReminder,
  RECURRENT,
  REMINDER_TYPE,
} from '@contract/key-days'
import dayjs from 'dayjs'
import { type CalendarEventInput, useCalendar } from '@/hooks/use-calendar'
import { pause } from '@/kit/pause'
import { permissionState } from '@/kit/permissions'
import { storage } from '@/kit/storage'
import { platform } from '@/kit/system'
import { useUserStore } from '@/store/modules/user'
import { dayInChina } from '@/utils/china-time'
import { OWN_DATA } from '@/utils/inheritance'
import { deleteKeyDay, fetchKeyDayInfo } from '@/utils/key-day/calls'

/**
 * An alarm clock is an entry in the phone's calendar. It follows the key day: replaced when that changes, removed when
 * it goes. What can't be written stays noted and is tried again.
 */

const ALARM_LENGTH = 30 * 60_000
const DAY = 24 * 60 * 60_000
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
  /** '' if there is no entry. */
  entryId: string
  /** What was written, as JSON. */
  entry: string
  /** The key day may say something else by now. */
  isOutdated?: boolean
}

declare module '@/kit/storage' {
  interface StoredValues {
    /** What this phone's calendar holds, by key day. */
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

/**
 * For an alarm on Android, counted from the month's end: months differ in length, and the phone's calendar leaves out
 * those without the day of the first alarm. Undefined if the day is always the same.
 */
function repeatDayOf(recurrent: number, date: string, alarmTime: number): string | undefined {
  if (recurrent === RECURRENT.YEARLY && dayInChina(alarmTime).endsWith('-02-29'))
    return 'BYMONTH=2;BYMONTHDAY=-1'
  if (recurrent !== RECURRENT.MONTHLY) return undefined
  const keyDay = date.slice(0, 10)
  const dayOfMonth = dayjs(keyDay).date()
  // The calendar counts in China's time too.
  const offset = (Date.parse(dayInChina(alarmTime)) - Date.parse(keyDay)) / DAY
  // 0 is the last day of the month before, and for a 31st that of its own.
  const day = (dayOfMonth === 31 ? 0 : dayOfMonth) + offset
  return day <= 0 ? `BYMONTHDAY=${day - 1}` : undefined
}

/** As JSON; '' if no alarm will ring. */
function entryOf(keyDay: RemindingKeyDay): string {
  const { title, start_time, recurrent = RECURRENT.UNKNOWN, is_private, reminder = {} } = keyDay
  const startTime = alarmTimeOf(start_time, reminder)
  const isOver = recurrent === RECURRENT.UNKNOWN && startTime <= Date.now()
  if (!hasAlarm(keyDay) || isOver) return ''
  return JSON.stringify({
    title: is_private ? PRIVATE_TITLE : title,
    ...{ startTime, endTime: startTime + ALARM_LENGTH, alarmMinutes: 0, recurrent },
    ...(platform() === 'android' && { repeatDay: repeatDayOf(recurrent, start_time, startTime) }),
  })
}

const readAlarms = () => storage.get('keyday_alarms') || {}
const ownId = () => useUserStore().userInfo?.id ?? ''
const mayWrite = async () => (await permissionState('calendar')) === 'granted'

function keepAlarm(id: string, alarm: Omit<Alarm, 'userId'>): void {
  const { [id]: _old, ...others } = readAlarms()
  const isNeeded = id && (alarm.entry || alarm.isOutdated)
  storage.set('keyday_alarms', isNeeded ? { ...others, [id]: { ...alarm, userId: ownId() } } : others)
}

/**
 * To be called when the service may change a key day. `mayBeNew` if that can set an alarm too: in a sentence the user
 * can ask for one.
 */
export function expectNewAlarm(id: string, { mayBeNew = false } = {}): void {
  const alarm = readAlarms()[id] ?? (mayBeNew ? { entryId: '', entry: '' } : undefined)
  if (alarm) keepAlarm(id, { ...alarm, isOutdated: true })
}

type Outcome = 'done' | 'failed' | 'asked'

async function changeCalendar(id: string, wanted: string, isRetry: boolean): Promise<Outcome> {
  const { addToCalendar, removeFromCalendar, error } = useCalendar({ isSilent: isRetry })
  let { entryId, entry } = readAlarms()[id] ?? { entryId: '', entry: '' }
  const keep = () => keepAlarm(id, { entryId, entry, isOutdated: entry !== wanted })
  const failure = () => (error.value ? 'failed' : 'asked')
  keep()
  if (entry === wanted) return 'done'
  const isGone =
    !entryId || (await removeFromCalendar(entryId, JSON.parse(entry) as CalendarEventInput)) !== undefined
  if (!isGone) return failure()
  const input = wanted && (JSON.parse(wanted) as CalendarEventInput)
  entryId = (input && (await addToCalendar(input))) || ''
  entry = entryId && wanted
  keep()
  return entry === wanted ? 'done' : failure()
}

/** One change after another: the second one then sees what the first has written. */
let lastChange: Promise<unknown> = Promise.resolve()

/**
 * Makes the calendar agree with a key day; without one its entry goes. `id` is '' if nobody knows the new key day's.
 * "asked": a dialog says what is missing. A retry asks and tells nothing.
 */
export function writeAlarm(id: string, keyDay?: RemindingKeyDay, { isRetry = false } = {}): Promise<Outcome> {
  const change = () => changeCalendar(id, keyDay ? entryOf(keyDay) : '', isRetry)
  const outcome = lastChange.then(change, change)
  lastChange = outcome
  return outcome
}

function isOutdated(id: string): boolean {
  const alarm = readAlarms()[id]
  return alarm?.isOutdated === true && alarm.userId === ownId()
}

/** Asks the service what the key day says by now. It may have to read a sentence first. */
async function renewAlarm(id: string, isRetry: boolean): Promise<void> {
  for (let tries = 0; tries < MAX_TRIES && isOutdated(id); tries++) {
    if (tries || !isRetry) await pause(READING_TIME)
    if (isRetry && !(await mayWrite())) return
    const [failure, answer] = await fetchKeyDayInfo(id, undefined, { isShowToast: false, ...OWN_DATA })
    const { key_day } = answer ?? {}
    const status = failure?.code === NOT_FOUND ? STATUS.UNKNOWN : key_day?.ai_status
    if (status === STATUS.UNKNOWN) await writeAlarm(id, key_day, { isRetry })
    if (status !== undefined && status !== STATUS.ANALYZING) return
  }
}

/** Lets the alarm follow what the service makes of the key day. */
export function followAlarm(id: string, options: { mayBeNew?: boolean } = {}): void {
  expectNewAlarm(id, options)
  void renewAlarm(id, !options.mayBeNew)
}

/** Writes what couldn't be written before. */
export const retryAlarms = (): void => Object.keys(readAlarms()).forEach((id) => void renewAlarm(id, true))

/** Returns whether the key day is gone: also if it was deleted before, here or on another phone. */
export async function deleteWithAlarm(id: string): Promise<boolean> {
  const isGone = await deleteKeyDay(id)
  if (isGone) await writeAlarm(id)
  else followAlarm(id)
  return isGone
}
