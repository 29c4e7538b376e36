import { logger } from '@/kit/log'
import { reportNetworkError } from '../global-error'
import { requireConfig } from './config'
import { answerFromMock } from './mock'
import type { AnswerBody, RequestConfig, RequestError, RequestOptions, RequestResult } from './options'
import { refreshTokenAcrossEngines } from './refresh'
import { sendInOrder } from './replay'
import { transmit } from './transmit'

/** Everything about one running call. */
export interface CallContext {
  /** The caller's options. A repeated call starts from these. */
  originalOptions: RequestOptions
  /** The options after `beforeRequest`. */
  options: RequestOptions
  config: RequestConfig
  origin: Origin
  token: string
}

/** The session in which a call was made, and its number among all calls. */
interface Origin {
  inheritToken: string
  session: number
  order: number
}

const MIN_SIGN_OUT_INTERVAL = 1000
const OFFLINE = '网络开小差了'
const TIMEOUT = 'timeout'
const log = logger('[Request]')

const failure = (error: RequestError): RequestResult => [error, undefined]
const unauthorized = (message: string) => failure({ code: 401, message })
const sessionOver = () => unauthorized('Token 刷新失败，请重新登录')
const abortedCall = () => failure({ message: OFFLINE, isAbort: true })

export async function send(originalOptions: RequestOptions, origin: Origin): Promise<RequestResult> {
  const config = requireConfig()
  const { needToken = true, isShowToast = true, signal } = originalOptions
  // Drop calls of a former session: the next user must not send or receive them.
  const isSessionOver = () => needToken && config.getSession() !== origin.session
  let options = originalOptions
  try {
    if (config.beforeRequest && !originalOptions.files) options = await config.beforeRequest(originalOptions)
  } catch (error) {
    log.error('a call could not be prepared:', originalOptions.url, error)
    if (isShowToast && !signal?.aborted && !isSessionOver()) config.showToast?.({ title: OFFLINE })
    return failure({ code: 500, message: 'Request Pre-processing Failed' })
  }
  const context: CallContext = {
    originalOptions,
    options,
    config,
    origin,
    token: needToken ? config.getToken() : '',
  }

  if (signal?.aborted) return abortedCall()
  const mocked = await answerFromMock(context)
  if (mocked) return mocked

  if (isSessionOver()) return sessionOver()
  if (needToken && !context.token) {
    signOut(config)
    return unauthorized('Token 缺失，请先登录')
  }

  const result = await exchange(context)
  const [error] = result
  if (isSessionOver()) return sessionOver()
  if (!error || error.isAbort) return result
  if (error.code === 401 && needToken) return refreshAndReplay(context)
  return error.isHandled ? result : reportFailure(context, error)
}

async function exchange(context: CallContext): Promise<RequestResult> {
  const { originalOptions, options, config, origin } = context
  if (options.loading) config.showLoading?.()
  const task = transmit(context)
  options.onRequestTask?.(task)
  options.signal?.addEventListener('abort', task.abort, { once: true })
  const answer = await task.answer.catch(({ errMsg }: { errMsg?: string }) => errMsg || 'Network Error')
  if (options.loading) config.hideLoading?.()

  options.signal?.removeEventListener('abort', task.abort)
  if (answer === 'request:fail abort') return abortedCall()
  if (typeof answer === 'string') return failure({ code: 0, message: answer })

  const { statusCode, header = {}, data } = answer
  options.onResponseMeta?.({ header, statusCode })
  try {
    if (!config.afterResponse || originalOptions.files) return readBody(statusCode, data)
    return readBody(statusCode, await config.afterResponse(data, options, origin.session))
  } catch (error) {
    const message = error instanceof Error ? error.message : 'Response Processing Failed'
    return failure({ code: 0, message })
  }
}

function readBody(statusCode: number, body: unknown): RequestResult {
  const { code, message, data, reason, isHandled } = (body ?? {}) as AnswerBody
  // A gateway on the way may say 404 or 504, whatever the service has done.
  if (statusCode !== 200)
    return failure({ code: statusCode === 401 ? 401 : 0, message: `HTTP Error ${statusCode}` })
  if (code === 200) return [undefined, data ?? undefined]
  return failure({ code: code ?? 500, message: String(message || 'Unknown Error'), reason, isHandled })
}

/** Waits for a new token and sends the call once more. */
async function refreshAndReplay({
  originalOptions,
  config,
  origin,
  token,
}: CallContext): Promise<RequestResult> {
  if (!config.refreshToken || originalOptions.retry === false) {
    signOut(config)
    return unauthorized('Token 已失效，请重新登录')
  }
  // Another call may have refreshed the token while this one was running.
  const hasNewToken = config.getToken() !== token || (await refreshTokenAcrossEngines(config))
  if (config.getSession() !== origin.session) return sessionOver()
  if (hasNewToken)
    return sendInOrder(origin.order, (onSent) => send(optionsForReplay(originalOptions, onSent), origin))
  signOut(config)
  return sessionOver()
}

const optionsForReplay = (originalOptions: RequestOptions, onSent: () => void): RequestOptions => ({
  ...originalOptions,
  retry: false,
  onRequestTask(task) {
    onSent()
    originalOptions.onRequestTask?.(task)
  },
})

let signedOutAt = -Infinity

/** Calls that fail together end the session only once. */
function signOut(config: RequestConfig): void {
  const now = performance.now()
  if (now - signedOutAt < MIN_SIGN_OUT_INTERVAL) return log.info('the session is already ending')
  signedOutAt = now
  config.onUnauthorized()
}

async function reportFailure(
  { originalOptions, options, config, origin }: CallContext,
  error: RequestError,
): Promise<RequestResult> {
  const { url, method = 'POST', isShowToast = true } = options
  reportNetworkError(error.message, { url, method: originalOptions.files ? 'UPLOAD' : method })
  // Nobody waits for a second minute.
  const canTryAgain = !error.code && !error.message.includes(TIMEOUT)
  if (originalOptions.retry && canTryAgain) return send({ ...originalOptions, retry: undefined }, origin)
  if (isShowToast) config.showToast?.({ title: toastText(error) })
  return failure(error)
}

/** For calls whose toast waits until the page knows more. */
export function showError(error: RequestError): void {
  if (!error.isHandled) requireConfig().showToast?.({ title: toastText(error) })
}

function toastText({ code, message }: RequestError): string {
  if ((code !== 0 && !message.includes('request:fail')) || message.startsWith('HTTP Error')) return message
  return message.includes(TIMEOUT) ? '请求超时，请稍后重试' : OFFLINE
}
