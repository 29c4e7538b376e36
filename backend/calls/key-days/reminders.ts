import {
  KEY_DAY_AI_STATUS,
  REMINDER_TYPE,
  type ReminderType,
  TIME_DIRECTION,
} from '../../../contract/key-days'
import type { Backend } from '../../records/backend'
import type { Message, StoredKeyDay } from '../../records/records'
import { confirmedOf } from './key-days'
import { clockAt, dueAt, occurrenceOf, readTime } from './occurrences'
import { saidAt } from './recognition/sentence'

/** An alarm clock rings on the phone itself. */
const WAYS: { [Type in ReminderType]?: Message['way'] } = {
  [REMINDER_TYPE.OFFLINE_PUSH]: 'push',
  [REMINDER_TYPE.SMS]: 'sms',
  [REMINDER_TYPE.PHONE]: 'call',
}

/** In seconds. */
const DAY = 24 * 3600

/**
 * Until the owner answers, he is reminded of the confirmed version and of the recognised one: he may have forgotten to
 * answer.
 */
function versionsOf(keyDay: StoredKeyDay): StoredKeyDay[] {
  const confirmed = confirmedOf(keyDay)
  return keyDay.ai_status === KEY_DAY_AI_STATUS.ANALYZED ? [...confirmed, keyDay] : confirmed
}

/** Puts the reminders that are due into the outbox, each once. Nobody misses them until he looks there. */
export function sendReminders(backend: Backend): void {
  const { state } = backend
  const now = Math.floor(backend.now() / 1000)
  const clock = clockAt(now)
  for (const keyDay of state.keyDays.values().flatMap(versionsOf)) {
    if (!keyDay.reminder || keyDay.reminder.advance_day === -1) continue
    const { id, owner, reminder, ai_status, before } = keyDay
    const isPrivate = keyDay.is_private || before?.is_private
    const title = (isPrivate ? '私密日程' : keyDay.title) + (ai_status ? '（待确认）' : '')
    const since = ai_status ? saidAt(keyDay).at(-1)! : keyDay.created_at
    // Each day's run has a reminder for tomorrow's although today's is still to come.
    const dayReminded = now + (reminder.advance_day ?? 0) * DAY
    const beginning = { ...keyDay, end_time: undefined }
    const occurrences = [TIME_DIRECTION.PAST, TIME_DIRECTION.UPCOMING].flatMap(
      (direction) => occurrenceOf(beginning, dayReminded, direction) ?? [],
    )
    for (const occurrence of occurrences) {
      const due = dueAt(readTime(occurrence.at), reminder)
      const age = clock.diff(due, 'second')
      if (age < 0 || now - age < since) continue
      const time = readTime(occurrence.at).format('M月D日 HH:mm')
      // The phone sets the alarm clock only after "确认": until then a push comes instead.
      const insteadOfAlarm = ai_status ? 'push' : []
      for (const way of (reminder.reminder_types ?? []).flatMap((type) => WAYS[type] ?? insteadOfAlarm)) {
        const first = `${way}:${id}:${due.unix()}`
        // The confirmed version may have been due at the same time, but begin at another.
        const isSecond = ai_status && !(state.outbox.get(first)?.text ?? time).endsWith(time)
        state.outbox.mark(
          {
            id: isSecond ? `${first}:unconfirmed` : first,
            way,
            to: state.accounts.get(owner)!.phone,
            text: `【Mivra】${title}：${time}`,
            created_at: now - age,
          },
          true,
        )
      }
    }
  }
}
