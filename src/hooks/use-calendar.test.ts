import '@/kit/stand-ins'
import { beforeEach, expect, test, vi } from 'vitest'
import { controls } from '@/kit/controls'
import { toasts } from '@/testing/pages'
import { useCalendar } from './use-calendar'

const startTime = Date.parse('2026-03-05T09:30:00+08:00')
const lunch = { title: '午饭', startTime, endTime: startTime + 1_800_000 }
const stored = (table: string) =>
  (JSON.parse(localStorage.getItem('mivra-calendar') ?? '{}') as Record<string, object[]>)[
    `content://com.android.calendar/${table}`
  ] ?? []

beforeEach(() => {
  localStorage.removeItem('mivra-calendar')
  controls.reset()
  controls.forget()
})

test.each([
  ['yearly with an alarm at its start', { recurrent: 4, alarmMinutes: 0 }, { rrule: 'FREQ=YEARLY' }, [0]],
  ['once, 15 minutes before', {}, {}, [15]],
  ['without an alarm', { recurrent: 9, alarmMinutes: -1 }, {}, []],
])('Android: an entry %s', async (_, input, fields, alarms) => {
  vi.useFakeTimers()
  // The phone asks the user for access first.
  controls.set('calendar-provider.query', { delay: 60_000 })
  const adding = useCalendar().addToCalendar({ ...lunch, ...input })
  await vi.advanceTimersByTimeAsync(60_000)
  controls.reset('calendar-provider.query')
  vi.useRealTimers()
  const id = await adding
  const [event] = stored('events')
  expect(event).toEqual({
    ...{ _id: Number(id), calendar_id: 1, title: '午饭', description: '', eventLocation: '' },
    ...{ dtstart: startTime, dtend: lunch.endTime, hasAlarm: 1, eventTimezone: 'Asia/Shanghai' },
    ...{ eventStatus: 1, availability: 0, ...fields },
  })
  expect(stored('reminders')).toEqual(
    alarms.map((minutes) => ({ _id: expect.any(Number) as number, event_id: id, minutes, method: 1 })),
  )
  expect(toasts()).toEqual(['已添加到日历'])
  // The phone has given this id to another entry.
  const other = { ...lunch, title: '手术', startTime: startTime + 1 }
  expect(await useCalendar().removeFromCalendar(id!, other)).toBe(false)
  expect(await useCalendar().removeFromCalendar(id!, lunch)).toBe(true)
  expect(stored('events')).toEqual([])
})

test('Android: an entry whose alarm is refused is taken back', async () => {
  const { setItem } = Storage.prototype
  const storing = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (
    this: Storage,
    ...item
  ) {
    if (item[1].includes('"method"')) throw new Error('refused')
    setItem.apply(this, item)
  })
  const { addToCalendar, error } = useCalendar()
  expect(await addToCalendar(lunch)).toBeUndefined()
  expect(storing).toHaveBeenCalledTimes(3)
  storing.mockRestore()
  expect(stored('events')).toEqual([])
  expect(error.value).toBe('插入事件失败')
})

test.each([
  ['android', 'calendar-provider', { missing: true }, '未找到可用日历账户'],
  [
    'android',
    'android.query',
    { answer: [{ _id: 1, visible: '0', account_name: '工作' }] },
    '未找到可用日历账户',
  ],
  ['android', 'android.insert', { answer: '' }, '插入事件失败'],
  ['ios', 'Uni-Calendar.addEvent', { answer: { success: false, error: '磁盘已满' } }, '磁盘已满'],
  ['ios', 'Uni-Calendar.addEvent', { answer: { success: true } }, 'iOS保存日历事件失败'],
  ['ios', 'Uni-Calendar.addEvent', { answer: { success: false, error: 'Access denied' } }, undefined],
  ['android', 'calendar-provider.query', { answer: undefined }, undefined],
  ['web', 'unused', {}, '暂不支持此平台'],
])('on %s, when %s does %o, the user reads %s', async (platform, operation, behaviour, message) => {
  controls.set('system.device', { answer: { platform } })
  controls.set(operation, behaviour)
  controls.set('dialogs.showModal', { answer: { confirm: true } })
  const openSettings = vi.fn()
  window.mivraShell = { openSettings }
  expect(await useCalendar().addToCalendar(lunch)).toBeUndefined()
  expect(toasts()).toEqual(message ? [message] : [])
  await expect.poll(() => openSettings.mock.calls.length).toBe(message ? 0 : 1)
  expect(stored('events')).toEqual([])
})
