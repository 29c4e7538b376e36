import '@/kit/stand-ins'
import { type KeyDay, RECURRENT, REMINDER_TYPE } from '@contract/key-days'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { controls } from '@/kit/controls'
import { loadDialogs } from '@/kit/dialogs'
import { closeLayers } from '@/kit/layers'
import { pause } from '@/kit/pause'
import { useAppLockStore } from '@/store/modules/app-lock'
import { useUserStore } from '@/store/modules/user'
import { service, startService, toasts } from '@/testing/pages'
import { retryAlarms, writeAlarm } from './alarms'

const reminder = { advance_day: 0, time: '09:00', reminder_types: [REMINDER_TYPE.ALARM_CLOCK] }
const keyDay = { id: '1', title: '告诉他', start_time: '2099-01-15 10:00:00', is_private: 1 as const }

type Tables = Record<string, { title: string; rrule?: string }[]>
const entries = () =>
  Object.entries(JSON.parse(localStorage.getItem('mivra-calendar') ?? '{}') as Tables)
    .filter(([table]) => table.endsWith('/events'))
    .flatMap(([, rows]) => rows)
const titles = () => entries().map(({ title }) => title)
const dialogs = () => controls.records('call').filter(({ name }) => name === 'dialogs.showModal').length

/** The service has the key day like this. */
async function retry(keyDay: KeyDay): Promise<void> {
  service.answers = { info: { key_day: keyDay } }
  retryAlarms()
  await pause(200)
}

test('an alarm that may not be written or removed yet is changed later, without a question, for its user alone', async () => {
  localStorage.removeItem('mivra-calendar')
  setActivePinia(createPinia())
  startService()
  const user = useUserStore()
  user.userInfo = { id: 'owner' }

  controls.set('permissions.calendar', { answer: 'blocked' })
  controls.set('dialogs.showModal', { answer: { cancel: true } })
  expect(await writeAlarm('1', { ...keyDay, reminder })).toBe('asked')
  await retry({ ...keyDay, reminder })
  expect([titles(), dialogs()]).toEqual([[], 1])
  controls.reset('permissions.calendar')
  await retry({ ...keyDay, reminder })
  await expect.poll(titles, { message: 'others may see the calendar' }).toEqual(['重要日子提醒'])

  controls.set('calendar-provider', { missing: true })
  expect(await writeAlarm('1', keyDay)).toBe('failed')
  controls.forget()
  await retry(keyDay)
  expect([titles().length, toasts()]).toEqual([1, []])
  controls.reset('calendar-provider')
  user.userInfo = { id: 'somebody else' }
  await retry(keyDay)
  expect(titles()).toHaveLength(1)
  user.userInfo = { id: 'owner' }
  await retry(keyDay)
  await expect.poll(titles).toEqual([])
})

test('an iPhone that has closed its calendar says so once, and the alarm is removed when it is open again', async () => {
  localStorage.removeItem('mivra-calendar')
  setActivePinia(createPinia())
  startService()
  controls.forget()
  controls.set('system.device', { answer: { platform: 'ios' } })
  controls.set('dialogs.showModal', { answer: { cancel: true } })
  expect(await writeAlarm('1', { ...keyDay, reminder })).toBe('done')

  const denied = { answer: { success: false, error: 'Access denied' } }
  controls.set('Uni-Calendar.removeEvent', denied)
  expect(await writeAlarm('1', keyDay)).toBe('asked')
  await retry(keyDay)
  expect([titles().length, dialogs()]).toEqual([1, 1])
  controls.reset('Uni-Calendar.removeEvent')
  await retry(keyDay)
  expect(titles()).toEqual([])

  controls.set('Uni-Calendar.addEvent', denied)
  expect(await writeAlarm('1', { ...keyDay, reminder })).toBe('asked')
  await retry({ ...keyDay, reminder })
  expect(dialogs()).toBe(2)
  controls.reset()
})

test('whoever has left the app reads once, after unlocking it, that his alarm is not set', async () => {
  localStorage.removeItem('mivra-calendar')
  setActivePinia(createPinia())
  startService()
  controls.forget()
  controls.set('permissions.calendar', { answer: 'blocked' })
  const lock = useAppLockStore()
  useUserStore().setToken('token')
  await loadDialogs()
  expect(await writeAlarm('1', { ...keyDay, reminder })).toBe('asked')
  lock.setResumeAuthActive(true)
  closeLayers()
  await pause(50)
  expect(dialogs()).toBe(1)
  controls.set('dialogs.showModal', { answer: { cancel: true } })
  lock.unlock()
  await retry({ ...keyDay, reminder })
  lock.setResumeAuthActive(true)
  lock.unlock()
  await retry({ ...keyDay, reminder })
  expect(dialogs()).toBe(2)
  controls.reset()
})

test.each([
  ['the 1st, a day before', '2099-02-01', 1, RECURRENT.MONTHLY, 'FREQ=MONTHLY;BYMONTHDAY=-1'],
  ['the 2nd, three days before', '2099-03-02', 3, RECURRENT.MONTHLY, 'FREQ=MONTHLY;BYMONTHDAY=-2'],
  ['the 31st', '2099-01-31', 0, RECURRENT.MONTHLY, 'FREQ=MONTHLY;BYMONTHDAY=-1'],
  ['the 31st, a day before', '2099-01-31', 1, RECURRENT.MONTHLY, 'FREQ=MONTHLY;BYMONTHDAY=-2'],
  ['the 28th', '2099-02-28', 0, RECURRENT.MONTHLY, 'FREQ=MONTHLY'],
  ['1 March, a day before', '2096-03-01', 1, RECURRENT.YEARLY, 'FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=-1'],
  ['1 April, a day before', '2096-04-01', 1, RECURRENT.YEARLY, 'FREQ=YEARLY'],
])(
  'an alarm that repeats rings in short and long months: %s',
  async (_, date, advance_day, recurrent, rrule) => {
    localStorage.removeItem('mivra-calendar')
    setActivePinia(createPinia())
    const rent = { title: '交房租', start_time: `${date} 10:00:00`, recurrent }
    await writeAlarm(date, { ...rent, reminder: { ...reminder, advance_day } })
    expect(entries()).toMatchObject([{ rrule }])
  },
)
