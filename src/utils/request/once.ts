import { IDEMPOTENCY_KEY } from '@contract/envelope'
import { bus } from '@/kit/bus'
import { sha256Hex } from '@/kit/crypto'
import type { RequestOptions, RequestResult } from './options'

/** The keys of calls that have not succeeded yet, by the hash of their words, among which are passwords. */
const keys = new Map<string, string>()
bus.on('user:session-ended', () => keys.clear())

/**
 * Sends a call that must not be carried out twice, such as a comment. Until it has succeeded, the same words of a session
 * carry the same key, by which the service knows them. Words that are said again after that are new.
 */
export async function sendOnce(
  options: RequestOptions,
  send: (options: RequestOptions) => Promise<RequestResult>,
): Promise<RequestResult> {
  const words = await sha256Hex(JSON.stringify([options.url, options.data]))
  const key = keys.get(words) ?? crypto.randomUUID()
  keys.set(words, key)
  const result = await send({
    ...options,
    header: { ...options.header, [IDEMPOTENCY_KEY]: key },
    retry: true,
  })
  if (!result[0] && keys.get(words) === key) keys.delete(words)
  return result
}
