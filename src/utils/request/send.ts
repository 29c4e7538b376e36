import { logger } from '@/kit/log'
import { reportNetworkError } from '../global-error'
import { requireConfig } from './config'
import { answerFromMock } from './mock'
import type { AnswerBody, RequestConfig, RequestError, RequestOptions, RequestResult } from './options'
import { refreshTokenAcrossEngines } from './refresh'
import { inOrder } from './replay'
import { transmit } from './transmit'

/** One call on its way. */
export interface Journey {
  /** As the caller made it: what a second attempt starts from. */
  given: RequestOptions
  /** As the hook before the call has prepared it. */
  options: RequestOptions
  config: RequestConfig
  origin: Origin
  token: string
}

/** The session in which a call was made, and its place among all calls. */
interface Origin {
  session: number
  order: number
}

const SIGN_OUT_ONCE_IN = 1000
const log = logger('[Request]')

const refused = (error: RequestError): RequestResult => [error, undefined]
const unauthorized = (message: string) => refused({ code: 401, message })
const sessionOver = () => unauthorized('Token 刷新失败，请重新登录')
const aborted = () => refused({ message: '网络开小差了', isAbort: true })

export async function send(given: RequestOptions, origin: Origin): Promise<RequestResult> {
  const config = requireConfig()
  let options = given
  try {
    if (config.beforeRequest && !given.files) options = await config.beforeRequest(given)
  } catch (error) {
    log.error('a call could not be prepared:', given.url, error)
    return refused({ code: 500, message: 'Request Pre-processing Failed' })
  }
  const { needToken = true } = options
  const journey: Journey = { given, options, config, origin, token: needToken ? config.getToken() : '' }

  if (given.signal?.aborted) return aborted()
  const mocked = await answerFromMock(journey)
  if (mocked) return mocked

  // What a former user asked for must neither go out under the next one's name nor come back to him.
  const isSessionOver = () => needToken && config.getSession() !== origin.session
  if (isSessionOver()) return sessionOver()
  if (needToken && !journey.token) {
    signOut(config)
    return unauthorized('Token 缺失，请先登录')
  }

  const result = await exchange(journey)
  const [error] = result
  if (isSessionOver()) return sessionOver()
  if (!error || error.isAbort) return result
  if (error.code === 401 && needToken) return refreshAndReplay(journey)
  return error.isHandled ? result : fail(journey, error)
}

async function exchange(journey: Journey): Promise<RequestResult> {
  const { given, options, config, origin } = journey
  if (options.loading) config.showLoading?.()
  const task = transmit(journey)
  options.onRequestTask?.(task)
  options.signal?.addEventListener('abort', task.abort, { once: true })
  const answer = await task.answer.catch(({ errMsg }: { errMsg?: string }) => errMsg || 'Network Error')
  if (options.loading) config.hideLoading?.()

  options.signal?.removeEventListener('abort', task.abort)
  if (answer === 'request:fail abort') return aborted()
  if (typeof answer === 'string') return refused({ code: 0, message: answer })

  const { statusCode, header = {}, data } = answer
  options.onResponseMeta?.({ header, statusCode })
  try {
    if (!config.afterResponse || given.files) return read(statusCode, data)
    return read(statusCode, await config.afterResponse(data, options, origin.session))
  } catch (error) {
    const message = error instanceof Error ? error.message : 'Response Processing Failed'
    return refused({ code: 0, message })
  }
}

function read(statusCode: number, body: unknown): RequestResult {
  const { code, message, data, reason, isHandled } = (body ?? {}) as AnswerBody
  if (statusCode !== 200) return refused({ code: statusCode, message: `HTTP Error ${statusCode}` })
  if (code === 200) return [undefined, data ?? undefined]
  return refused({ code: code ?? 500, message: String(message || 'Unknown Error'), reason, isHandled })
}

/** A call that was refused for its token waits for a fresh one and goes out once more, sealed anew. */
async function refreshAndReplay({ given, config, origin, token }: Journey): Promise<RequestResult> {
  if (!config.refreshToken || given.retry === false) {
    signOut(config)
    return unauthorized('Token 已失效，请重新登录')
  }
  // The others may have had their refresh while this call was still under way with the old token.
  const isFresh = config.getToken() !== token || (await refreshTokenAcrossEngines(config))
  if (config.getSession() !== origin.session) return sessionOver()
  if (isFresh) return inOrder(origin.order, (tellSent) => send(replayOf(given, tellSent), origin))
  signOut(config)
  return sessionOver()
}

const replayOf = (given: RequestOptions, tellSent: () => void): RequestOptions => ({
  ...given,
  retry: false,
  onRequestTask(task) {
    tellSent()
    given.onRequestTask?.(task)
  },
})

let signedOutAt = -Infinity

/** Calls that are refused together end the session once. */
function signOut(config: RequestConfig): void {
  const now = performance.now()
  if (now - signedOutAt < SIGN_OUT_ONCE_IN) return log.info('the session is being ended already')
  signedOutAt = now
  config.onUnauthorized()
}

async function fail(
  { given, options, config, origin }: Journey,
  error: RequestError,
): Promise<RequestResult> {
  const { url, method = 'POST', isShowToast = true } = options
  reportNetworkError(error.message, { url, method: given.files ? 'UPLOAD' : method })
  if (given.retry) return send({ ...given, retry: false }, origin)
  if (isShowToast) config.showToast?.({ title: inPlainWords(error) })
  return refused(error)
}

function inPlainWords({ code, message }: RequestError): string {
  if (code !== 0 && !message.includes('request:fail')) return message
  return message.includes('timeout') ? '请求超时，请稍后重试' : '网络开小差了'
}
