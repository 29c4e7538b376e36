import type { AnswerOf, Path, RequestOf } from '@contract/calls'
import { API_PREFIX, NOT_FOUND, ONCE_ONLY } from '@contract/envelope'
import { forgetSentCalls, sendOnce } from './once'
import { type CallOptions, getConfig, NO_ANSWER, type RequestOptions, type RequestResult } from './options'
import { countLostAnswers, send, showError } from './send'

export { getConfig, NO_ANSWER, setConfig } from './options'
export { countLostAnswers, showError }
export type * from './options'

let count = 0

function request(path: Path, callOptions: Omit<RequestOptions, 'url'>): Promise<RequestResult> {
  const options = { ...callOptions, url: API_PREFIX + path }
  const { getSession, getInheritToken } = getConfig()
  // A repetition keeps these, also when it is sent much later.
  const origin = { session: getSession(), inheritToken: getInheritToken(), order: ++count }
  if (!ONCE_ONLY.includes(path)) return send(options, origin)
  // Renaming twice does no harm, so it needs no key.
  const isRenaming = Boolean((options.data as { id?: string } | undefined)?.id)
  if (isRenaming) return send({ ...options, retry: true }, origin)
  return sendOnce(options, (keyed) => send(keyed, origin))
}

/**
 * Calls the service, typed by its path:
 * `const [error, data] = await call('moment/delete', { id }, { isShowToast: true })`.
 *
 * `read` turns the answer into the app's own record: see `utils/answers.ts`.
 */
export async function call<P extends Path, Data = AnswerOf<P>>(
  path: P,
  data: object extends RequestOf<P> ? RequestOf<P> | undefined : RequestOf<P>,
  options: CallOptions,
  read = (answer: AnswerOf<P>) => answer as unknown as Data,
): Promise<RequestResult<Data>> {
  const [error, answer] = await request(path, { ...options, data })
  return [error, answer ? read(answer as AnswerOf<P>) : undefined]
}

/** Deletes something of the user. Returns whether it is gone, also if it was before: here or on another phone. */
export async function callToDelete<P extends Path>(path: P, data: RequestOf<P> & object): Promise<boolean> {
  const [error] = await request(path, { data, isShowToast: false, retry: true })
  const isGone = !error || error.code === NOT_FOUND
  // Also without an answer: it may be gone all the same.
  if (isGone || error.code === NO_ANSWER) forgetSentCalls()
  if (!isGone) showError(error)
  return isGone
}
