import * as http from '@/kit/http'
import { pause } from '@/kit/pause'
import { reportNetworkError } from '../global-error'
import {
  type AnswerBody,
  getConfig,
  NO_ANSWER,
  type RequestError,
  type RequestOptions,
  type RequestResult,
} from './options'
import { sendInOrder } from './replay'
import { serverTimeOf } from './server-time'

/** The session and the inheritance in which a call was made, and its number among all calls. */
interface Origin {
  session: number
  inheritToken: string
  order: number
}

const OFFLINE = '网络开小差了'
const TIMEOUT = 'timeout'
/** A line that is gone for a moment needs this long, in ms. */
const RETRY_DELAY = 1000
const ABORTED = 'request:fail abort'

let lostAnswers = 0
/** How often the user was told that there was no answer: the service may have done what he asked all the same. */
export const countLostAnswers = (): number => lostAnswers

const failure = (error: RequestError): RequestResult => [error, undefined]
const sessionOver = () => failure({ code: 401, message: 'Token 刷新失败，请重新登录', isHandled: true })
const lost = ({ message }: Error) =>
  failure(message === ABORTED ? { message: OFFLINE, isAbort: true } : { code: NO_ANSWER, message })

export async function send(options: RequestOptions, origin: Origin): Promise<RequestResult> {
  const { url, needToken = true, isShowToast, retry } = options
  const result = await exchange(options, origin).catch(lost)
  // The next user must not receive what a former session has asked for.
  if (needToken && getConfig().getSession() !== origin.session) return sessionOver()
  const [error] = result
  if (!error || error.isAbort || error.isHandled) return result
  reportNetworkError(error.message, url)
  // After a time-out the user has already waited for a minute.
  const canTryAgain = error.code === NO_ANSWER && !error.message.includes(TIMEOUT)
  if (retry && canTryAgain) {
    await pause(RETRY_DELAY)
    return send({ ...options, retry: false }, origin)
  }
  if (isShowToast) showError(error)
  return result
}

/** Throws without an answer. `onSent` marks a call that is repeated with a new token. */
async function exchange(
  options: RequestOptions,
  origin: Origin,
  onSent?: () => void,
): Promise<RequestResult> {
  const { url, data, needToken = true, signal, onServerTime } = options
  const config = getConfig()
  const canned = config.mockAdapter && (await config.mockAdapter(url, data))
  if (canned) return readBody(canned)

  const prepared = await config.beforeRequest(options)
  if (signal?.aborted) throw new Error(ABORTED)
  if (needToken && config.getSession() !== origin.session) return sessionOver()
  const token = needToken ? config.getToken() : ''
  if (needToken && !token) return endSession(origin)

  const sent = transmit(prepared, origin, token)
  onSent?.()
  const { statusCode, header, data: body } = await sent
  onServerTime?.(serverTimeOf(header))
  const result = readBody(await config.afterResponse(body, prepared, origin.session), statusCode)
  const [error] = result
  if (!needToken || error?.code !== 401 || error.isHandled) return result

  if (onSent) return endSession(origin)
  // Another call may have refreshed the token while this one was running.
  const hasNewToken = config.getToken() !== token || (await config.refreshToken())
  return hasNewToken
    ? sendInOrder(origin.order, (onSent) => exchange(options, origin, onSent))
    : endSession(origin)
}

function transmit({ url, data, header, signal }: RequestOptions, { inheritToken }: Origin, token: string) {
  const { baseUrl, getHeaders } = getConfig()
  const headers = {
    'Content-Type': 'application/json',
    os: 'wx_miniapp',
    timestamp: String(Date.now()),
    ...getHeaders(),
    'Inherit-Token': inheritToken,
    ...header,
    ...(token && { Authorization: token }),
  }
  return http.request({ url: baseUrl + url, method: 'POST', data, header: headers, signal })
}

function endSession({ session }: Origin): RequestResult {
  const { getSession, onUnauthorized } = getConfig()
  // The next user may have signed in meanwhile.
  if (getSession() === session) onUnauthorized()
  return sessionOver()
}

function readBody(body: AnswerBody = {}, statusCode = 200): RequestResult {
  // A gateway on the way may say 404 or 504, whatever the service has done.
  if (statusCode !== 200)
    return failure({ code: statusCode === 401 ? 401 : NO_ANSWER, message: `HTTP Error ${statusCode}` })
  const { code = 500, message, data, reason, isHandled } = body
  if (code === 200) return [undefined, data ?? undefined]
  return failure({ code, message: String(message || 'Unknown Error'), reason, isHandled })
}

/** For calls whose toast waits until the page knows more. */
export function showError({ code, message, isHandled }: RequestError): void {
  if (isHandled) return
  if (code === NO_ANSWER) lostAnswers++
  const isAnswered = code !== NO_ANSWER || message.startsWith('HTTP Error')
  const lostText = message.includes(TIMEOUT) ? '请求超时，请稍后重试' : OFFLINE
  getConfig().showToast({ title: isAnswered ? message : lostText })
}
