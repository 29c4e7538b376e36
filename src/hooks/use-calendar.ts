import { RECURRENT } from '@contract/key-days'
import { ref } from 'vue'
import { ensurePermissionUnguarded, offerAppSettings } from '@/hooks/permission'
import { android } from '@/kit/android'
import { askPlugin } from '@/kit/ask-plugin'
import { plugin } from '@/kit/plugins'
import { platform } from '@/kit/system'
import { toastHelper } from '@/utils/toast'

export interface CalendarEventInput {
  title: string
  description?: string
  location?: string
  /** In ms since 1970. */
  startTime: number
  endTime: number
  /** Minutes before the start; 15 if absent. Android has no alarm if it is negative. */
  alarmMinutes?: number
  /** One of `RECURRENT`. */
  recurrent?: number
  /** The day on which it repeats, if that isn't always that of the start: "BYMONTHDAY=-1" is each month's last. */
  repeatDay?: string
}

const TABLES = 'content://com.android.calendar/'
const CALENDARS = `${TABLES}calendars`
const EVENTS = `${TABLES}events`
const REMINDERS = `${TABLES}reminders`

const ALARM_MINUTES = 15
const FREQUENCIES: Partial<Record<number, string>> = {
  [RECURRENT.DAILY]: 'DAILY',
  [RECURRENT.WEEKLY]: 'WEEKLY',
  [RECURRENT.MONTHLY]: 'MONTHLY',
  [RECURRENT.YEARLY]: 'YEARLY',
}

const PERMISSION_TITLE = '需要日历权限'
const TO_ADD = '需要日历权限才能添加提醒，请前往设置中开启权限'
const TO_REMOVE = '需要日历权限才能管理提醒，请前往设置中开启权限'

const IOS_MODULE = 'Uni-Calendar'
/** The user may first be asked for access. In ms. */
const ACCESS_TIMEOUT = 120_000
const DENIAL = /denied|restricted|拒绝|限制|未授权/

async function addOnAndroid(input: CalendarEventInput, isSilent: boolean): Promise<string | undefined> {
  if (!(await ensurePermissionUnguarded('calendar', PERMISSION_TITLE, TO_ADD))) return undefined
  if (!plugin('calendar-provider')) throw new Error('未找到可用日历账户')
  // The phone may ask the user only here. After a refusal it answers nothing.
  const calendars = await android.query(CALENDARS, ACCESS_TIMEOUT).catch(() => undefined)
  if (!calendars && !isSilent) void offerAppSettings('calendar', PERMISSION_TITLE, TO_ADD)
  if (!calendars) return undefined
  const calendar = calendars.find(({ visible, account_name }) => String(visible) === '1' && account_name)
  if (!calendar) throw new Error('未找到可用日历账户')

  const { title, description = '', location = '', startTime, endTime } = input
  const { alarmMinutes = ALARM_MINUTES, recurrent = RECURRENT.UNKNOWN, repeatDay } = input
  const frequency = FREQUENCIES[recurrent]
  const address = await android.insert(EVENTS, {
    calendar_id: calendar._id!,
    title,
    description,
    eventLocation: location,
    dtstart: startTime,
    dtend: endTime,
    hasAlarm: 1,
    eventTimezone: 'Asia/Shanghai',
    eventStatus: 1,
    availability: 0,
    ...(frequency && { rrule: `FREQ=${frequency}${repeatDay ? `;${repeatDay}` : ''}` }),
  })
  if (!address) throw new Error('插入事件失败')
  const id = address.split('/').at(-1)!
  if (alarmMinutes < 0) return id

  const reminder = { event_id: id, minutes: alarmMinutes, method: 1 }
  if (await android.insert(REMINDERS, reminder).catch(() => '')) return id
  // Without its alarm the entry is of no use, and a second try would add another one.
  await android.delete(EVENTS, id)
  throw new Error('插入事件失败')
}

/**
 * A new phone that has taken over the app's data may have given the id to an entry of the user's own. He may have renamed
 * or moved the app's entry, but hardly both.
 */
async function removeOnAndroid(eventId: string, { title, startTime }: CalendarEventInput): Promise<boolean> {
  const [row] = await android.query(`${EVENTS}/${eventId}`)
  const isOther = row && row.title !== title && Number(row.dtstart) !== startTime
  if (isOther) return false
  return (await android.delete(EVENTS, eventId)) > 0
}

async function addOnIos(input: CalendarEventInput, isSilent: boolean): Promise<string | undefined> {
  if (!plugin(IOS_MODULE)) throw new Error(`${IOS_MODULE} 原生模块未找到`)
  const entry = { description: '', location: '', alarmMinutes: ALARM_MINUTES, recurrent: 0, ...input }
  const answer = await askPlugin(IOS_MODULE, 'addEvent', [entry], ACCESS_TIMEOUT)
  if (answer?.success && answer.eventId) return answer.eventId
  const reason = answer?.error || 'iOS保存日历事件失败'
  if (!DENIAL.test(reason)) throw new Error(reason)
  if (!isSilent) void offerAppSettings('calendar', PERMISSION_TITLE, TO_ADD)
  return undefined
}

async function removeOnIos(eventId: string, isSilent: boolean): Promise<boolean | undefined> {
  const answer = await askPlugin(IOS_MODULE, 'removeEvent', [{ eventId }], ACCESS_TIMEOUT)
  if (!DENIAL.test(answer?.error ?? '')) return answer?.success === true
  if (!isSilent) void offerAppSettings('calendar', PERMISSION_TITLE, TO_REMOVE)
  return undefined
}

/** Writes entries with an alarm into the phone's own calendar. Unless `isSilent`, the user is told how it went. */
export function useCalendar({ isSilent = false } = {}) {
  /** What the last operation failed with; '' if it didn't. */
  const error = ref('')

  async function run<T>(operation: () => Promise<T>, fallback: string): Promise<T | undefined> {
    error.value = ''
    try {
      return await operation()
    } catch (failure) {
      error.value = (failure as Error).message || fallback
      if (!isSilent) toastHelper.showToast({ title: error.value })
      return undefined
    }
  }

  /** Returns the id of the new entry; undefined if there is none. */
  const addToCalendar = (input: CalendarEventInput): Promise<string | undefined> =>
    run(async () => {
      const add = { android: addOnAndroid, ios: addOnIos }[platform()]
      if (!add) throw new Error('暂不支持此平台')
      const id = await add(input, isSilent)
      if (id && !isSilent) toastHelper.showToast({ title: '已添加到日历', icon: 'success' })
      return id
    }, '添加失败')

  /** Returns whether the entry was still there; undefined if that can't be known now. */
  async function removeFromCalendar(
    eventId: string,
    entry: CalendarEventInput,
  ): Promise<boolean | undefined> {
    if (!eventId) return false
    const isRemoved = await run(async () => {
      if (!(await ensurePermissionUnguarded('calendar', PERMISSION_TITLE, TO_REMOVE))) return undefined
      if (platform() === 'ios') return removeOnIos(eventId, isSilent)
      return platform() === 'android' && removeOnAndroid(eventId, entry)
    }, '删除失败')
    if (isRemoved && !isSilent) toastHelper.showToast({ title: '已从日历删除', icon: 'success' })
    return isRemoved
  }

  return { addToCalendar, removeFromCalendar, error }
}
