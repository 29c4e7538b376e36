import { logger } from '@/kit/log'

/** Changes that are shown but not yet confirmed by the service. */
const pendingChanges = new Map<string, () => void>()
const log = logger('[OptimisticUpdate]')

/**
 * Shows a change before the service has answered, and reverts it if the service refuses:
 *
 *   const answer = await optimisticUpdate(
 *     `like ${id}`,
 *     (isOn) => patch(id, { is_like: isOn }),
 *     async () => (await likeMoment(id, true))[1],
 *   )
 *
 * `show` may run several times, so it must set values, not count. Returns the answer of `ask`; false if there was
 * none; undefined if the same change is already running.
 */
export async function optimisticUpdate<Answer>(
  key: string,
  show: (isOn: boolean) => void,
  ask: () => Promise<Answer>,
): Promise<Answer | false | undefined> {
  if (pendingChanges.has(key)) return undefined
  pendingChanges.set(key, () => show(true))
  show(true)
  const answer = (await ask().catch((error) => void log.error(`${key}:`, error))) || false
  pendingChanges.delete(key)
  // Again after a confirmation, so that lists also apply it to answers of earlier calls.
  show(answer !== false)
  return answer
}

/** Call this after showing an answer of the service, which doesn't include these changes yet. */
export const showPendingChanges = (): void => pendingChanges.forEach((show) => show())
