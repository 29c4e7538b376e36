/**
 * The played assistant that turns sentences into a key day.
 *
 * A real service will replace its rules, so don't add to them: the user is asked about a doubtful sentence.
 */
import { KEY_DAY_AI_STATUS } from '../../../../contract/key-days'
import type { StoredKeyDay } from '../../../records/records'
import { readFirstSentences } from './first-sentences'
import { readLaterSentences } from './later-sentences'

export function recognise(keyDay: StoredKeyDay, now: number): Partial<StoredKeyDay> {
  if (!/[\p{L}\p{N}]/u.test(keyDay.texts.join())) return { ai_status: KEY_DAY_AI_STATUS.FAILED }
  return keyDay.before ? readLaterSentences(keyDay, keyDay.before) : readFirstSentences(keyDay, now)
}
