import { IDEMPOTENCY_KEY } from '@contract/envelope'
import { bus } from '@/kit/bus'
import { sha256Hex } from '@/kit/crypto'
import { stopwatch } from '../time-window'
import type { RequestOptions, RequestResult } from './options'

interface SentCall {
  key: string
  /** Time since the last try ended, in ms. */
  age: () => number
}

/** After this time, in ms, the same words are a new call. */
const KEY_LIFE = 5 * 60_000
/** The calls that have not succeeded yet, by the hash of their words, among which are passwords. */
const sentCalls = new Map<string, SentCall>()

/** After a deletion: the same words may mean something new in place of what is gone. */
export const forgetSentCalls = (): void => sentCalls.clear()
bus.on('user:session-ended', forgetSentCalls)

function keyOf(words: string): string {
  const sent = sentCalls.get(words)
  return sent && sent.age() < KEY_LIFE ? sent.key : crypto.randomUUID()
}

/**
 * Sends a call that must not be carried out twice, such as a comment. If it had no answer, the same words carry the same
 * key for some minutes, by which the service knows them.
 */
export async function sendOnce(
  options: RequestOptions,
  send: (options: RequestOptions) => Promise<RequestResult>,
): Promise<RequestResult> {
  const words = await sha256Hex(JSON.stringify([options.url, options.data]))
  const key = keyOf(words)
  // The key doesn't age while its call runs.
  sentCalls.set(words, { key, age: () => 0 })
  const result = await send({
    ...options,
    header: { ...options.header, [IDEMPOTENCY_KEY]: key },
    retry: true,
  })
  if (sentCalls.get(words)?.key !== key) return result
  // The phone may have slept during the call.
  if (result[0]) sentCalls.set(words, { key, age: stopwatch() })
  else sentCalls.delete(words)
  return result
}
