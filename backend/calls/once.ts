import type { Path } from '../../contract/calls'
import { IDEMPOTENCY_KEY, ONCE_ONLY } from '../../contract/envelope'
import { hashOf } from '../records/secrets'
import type { Caller } from './call'

/** Seconds. */
const KEPT_FOR = 24 * 3600

/** Carries out a call with a key only once: its answer is stored with the change, and a repetition gets it again. */
export function once(
  { state, session, headers, now }: Caller,
  path: Path,
  content: string,
  carryOut: () => object,
): object {
  const key = headers.get(IDEMPOTENCY_KEY)
  if (!key || !session || !ONCE_ONLY.includes(path)) return carryOut()
  const id = hashOf(JSON.stringify([session.owner, key, path, content]))
  const known = state.givenAnswers.get(id)
  if (known) return known.answer
  const answer = carryOut()
  state.givenAnswers.add({ id, owner: session.owner, answer, expires_at: now + KEPT_FOR })
  return answer
}
