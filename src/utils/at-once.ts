import { logger } from '@/kit/log'

/** Changes that show while the service is still being asked for them, by their subject. */
const waiting = new Map<string, () => void>()
const log = logger('[AtOnce]')

/**
 * Shows a change before the service has agreed to it, and takes it back when that refuses:
 *
 *   const answer = await atOnce(
 *     `like ${id}`,
 *     (isOn) => patch(id, { is_like: isOn }),
 *     async () => (await call('moment/like', { moment_id: id, is_like: true }, { isShowToast: true }))[1],
 *   )
 *
 * `show` may be called more than once, so it writes values and counts nothing up. Answers what `ask` has answered, false
 * when that was nothing, and undefined for a second tap while the first is still being asked about.
 */
export async function atOnce<Answer>(
  subject: string,
  show: (isOn: boolean) => void,
  ask: () => Promise<Answer>,
): Promise<Answer | false | undefined> {
  if (waiting.has(subject)) return undefined
  waiting.set(subject, () => show(true))
  show(true)
  const answer = (await ask().catch((error) => void log.error(`${subject}:`, error))) || false
  waiting.delete(subject)
  // Once more after an agreement: lists hand it on to answers that were asked for before it.
  show(answer !== false)
  return answer
}

/** To be called after showing an answer of the service, which knows nothing of these changes yet. */
export const showWaitingChanges = (): void => waiting.forEach((show) => show())
