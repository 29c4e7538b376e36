import { IDEMPOTENCY_KEY } from '@contract/envelope'
import { bus } from '@/kit/bus'
import type { RequestOptions, RequestResult } from './options'

/** The keys of calls that have no answer yet, by their words. */
const keys = new Map<string, string>()
bus.on('user:session-ended', () => keys.clear())

/**
 * Sends a call that only adds something, such as a comment. Until there is an answer, the same words of a
 * session carry the same key, so that the service adds them once. Words that are said again after an answer are new.
 */
export async function sendOnce(
  options: RequestOptions,
  send: (options: RequestOptions) => Promise<RequestResult>,
): Promise<RequestResult> {
  const words = JSON.stringify([options.url, options.data])
  const key = keys.get(words) ?? crypto.randomUUID()
  keys.set(words, key)
  const header = { ...options.header, [IDEMPOTENCY_KEY]: key }
  const result = await send({ ...options, header, retry: true })
  const [error] = result
  const isAnswered = !error || Boolean(error.code)
  if (isAnswered && keys.get(words) === key) keys.delete(words)
  return result
}
