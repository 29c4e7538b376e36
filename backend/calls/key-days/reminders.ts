import { REMINDER_TYPE, type ReminderType, TIME_DIRECTION } from '../../../contract/key-days'
import type { Backend } from '../../records/backend'
import type { Message } from '../../records/records'
import { confirmedOf } from './key-days'
import { clockAt, dueAt, occurrenceOf, readTime } from './occurrences'

/** An alarm clock rings on the phone itself. */
const WAYS: { [Type in ReminderType]?: Message['way'] } = {
  [REMINDER_TYPE.OFFLINE_PUSH]: 'push',
  [REMINDER_TYPE.SMS]: 'sms',
  [REMINDER_TYPE.PHONE]: 'call',
}

/** In seconds. */
const DAY = 24 * 3600

/** Puts the reminders that are due into the outbox, each once. Nobody misses them until he looks there. */
export function sendReminders(backend: Backend): void {
  const { state } = backend
  const now = Math.floor(backend.now() / 1000)
  const clock = clockAt(now)
  for (const stored of state.keyDays.values()) {
    const keyDay = confirmedOf(stored)
    if (!keyDay?.reminder || keyDay.reminder.advance_day === -1) continue
    const { id, owner, reminder, created_at } = keyDay
    const title = keyDay.is_private ? '私密日程' : keyDay.title
    // Each day's run has a reminder for tomorrow's although today's is still to come.
    const dayReminded = now + (reminder.advance_day ?? 0) * DAY
    const beginning = { ...keyDay, end_time: undefined }
    const occurrences = [TIME_DIRECTION.PAST, TIME_DIRECTION.UPCOMING].flatMap(
      (direction) => occurrenceOf(beginning, dayReminded, direction) ?? [],
    )
    for (const occurrence of occurrences) {
      const due = dueAt(readTime(occurrence.at), reminder)
      const age = clock.diff(due, 'second')
      if (age < 0 || now - age < created_at) continue
      for (const way of (reminder.reminder_types ?? []).flatMap((type) => WAYS[type] ?? []))
        state.outbox.mark(
          {
            id: `${way}:${id}:${due.unix()}`,
            way,
            to: state.accounts.get(owner)!.phone,
            text: `【Mivra】${title}：${readTime(occurrence.at).format('M月D日 HH:mm')}`,
            created_at: now - age,
          },
          true,
        )
    }
  }
}
