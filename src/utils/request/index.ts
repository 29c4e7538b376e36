import type { AnswerOf, Path, RequestOf } from '@contract/calls'
import { API_PREFIX } from '@contract/envelope'
import { requireConfig } from './config'
import { sendOnce } from './once'
import type { RequestOptions, RequestResult } from './options'
import { send, showError } from './send'

export { getConfig, setConfig } from './config'
export { refreshTokenAcrossEngines } from './refresh'
export { showError }
export type * from './options'

type BackendUrl<P extends Path> = `${typeof API_PREFIX}${P}`
export type CallOptions = Omit<RequestOptions, 'url' | 'data'> & { isShowToast: boolean }

let count = 0
/** What a call keeps, also when it is repeated later: whose session, and whose data it asks for. */
function createOrigin() {
  const { getSession, getInheritToken } = requireConfig()
  return { session: getSession(), inheritToken: getInheritToken?.() ?? '', order: ++count }
}
/**
 * Calls the backend, typed by its path:
 * `const [error, data] = await call('moment/delete', { id }, { isShowToast: true })`.
 *
 * `isShowToast` has no default, so that nobody forgets it. True: the user tapped for this call and the page itself
 * wouldn't show the error. False: all other calls (at the start, after a return, by a timer, or where the list or
 * page shows the error), because a toast covers the screen and takes the next tap.
 *
 * `read` turns the answer into the app's own record: see `utils/answers.ts`.
 */
export async function call<P extends Path, Data = AnswerOf<P>>(
  path: P,
  data: object extends RequestOf<P> ? RequestOf<P> | undefined : RequestOf<P>,
  options: CallOptions,
  read = (answer: AnswerOf<P>) => answer as unknown as Data,
): Promise<RequestResult<Data>> {
  const [error, answer] = await request<AnswerOf<P>>({ ...options, url: `${API_PREFIX}${path}`, data })
  return [error, answer && read(answer)]
}

/** Deletes something of the user. Returns whether it is gone, also if it was before: here or on another phone. */
export async function callToDelete<P extends Path>(path: P, data: RequestOf<P>): Promise<boolean> {
  const [error] = await request({
    ...{ url: `${API_PREFIX}${path}`, data: data as object },
    ...{ isShowToast: false, retry: true },
  })
  if (!error || error.code === 404) return true
  showError(error)
  return false
}

/** All calls go through here. Returns [error, data]. Never throws, except before `setupRequest()`. */
export function request<P extends Path>(
  options: RequestOptions & { url: BackendUrl<P>; data?: RequestOf<P> },
): Promise<RequestResult<AnswerOf<P>>>
export function request<Data = unknown>(options: RequestOptions): Promise<RequestResult<Data>>
export async function request(options: RequestOptions): Promise<RequestResult> {
  const origin = createOrigin()
  if (!options.once) return send(options, origin)
  return sendOnce(options, (keyed) => send(keyed, origin))
}

/** Uploads files as an unencrypted form. Otherwise like `request`. */
export async function upload<Data = unknown>(
  options: RequestOptions & Required<Pick<RequestOptions, 'files'>>,
): Promise<RequestResult<Data>> {
  return (await send(options, createOrigin())) as RequestResult<Data>
}
