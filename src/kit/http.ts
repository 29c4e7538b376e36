import { behaviourOf, KitFailure, trace } from './controls'
import { pause } from './pause'

export interface HttpRequest {
  url: string
  method?: string
  /** Objects are sent as JSON, texts unchanged. */
  data?: unknown
  header?: Record<string, string>
  timeout?: number
}

export interface HttpAnswer {
  /** Parsed JSON, or the text if it isn't JSON. */
  data: unknown
  statusCode: number
  header: Record<string, string>
}

export interface HttpTask<Answer = HttpAnswer> {
  answer: Promise<Answer>
  abort: () => void
}

const DEFAULT_TIMEOUT = 60_000
const encoder = new TextEncoder()

/**
 * Header values may hold any text, such as a phone's name: they are sent as UTF-8 bytes. Line breaks and other control
 * characters become blanks, because the browser would refuse the whole request.
 */
function toHeaders(header: Record<string, string>): Headers {
  const headers = new Headers()
  for (const [name, value] of Object.entries(header)) {
    headers.set(name, String.fromCharCode(...encoder.encode(String(value).replace(/\p{Cc}/gu, ' '))))
  }
  return headers
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Every HTTP status is an answer. Only a lost connection, a timeout and an abort are failures. */
export function request({
  url,
  method = 'GET',
  data,
  header = {},
  timeout = DEFAULT_TIMEOUT,
}: HttpRequest): HttpTask {
  const body = method === 'GET' ? undefined : typeof data === 'string' ? data : JSON.stringify(data)
  trace('request', url, { method, header, data })
  return send('http.request', url, { method, body }, header, timeout)
}

export interface UploadRequest extends Omit<HttpRequest, 'method' | 'data'> {
  files: { name: string; file: Blob; fileName?: string }[]
  formData?: Record<string, string>
}

export function upload({
  url,
  files,
  formData = {},
  header = {},
  timeout = DEFAULT_TIMEOUT,
}: UploadRequest): HttpTask {
  const body = new FormData()
  for (const [name, value] of Object.entries(formData)) body.append(name, value)
  for (const { name, file, fileName } of files) body.append(name, file, fileName)
  return send('http.upload', url, { method: 'POST', body }, header, timeout)
}

function send(
  operation: string,
  url: string,
  init: RequestInit,
  header: Record<string, string>,
  timeout: number,
): HttpTask {
  const controller = new AbortController()
  let reason = 'request:fail'
  const stop = (newReason: string) => {
    reason = newReason
    controller.abort()
  }
  const timer = setTimeout(() => stop('request:fail timeout'), timeout)
  const run = async (): Promise<HttpAnswer> => {
    const behaviour = behaviourOf(operation)
    if (behaviour?.delay) await pause(behaviour.delay)
    if (behaviour?.fails) throw new KitFailure(behaviour.fails)
    if (behaviour?.answer) return behaviour.answer as HttpAnswer
    try {
      const headers = toHeaders(header)
      const response = await fetch(url, { ...init, headers, signal: controller.signal, credentials: 'omit' })
      const text = await response.text()
      return {
        data: parseJson(text),
        statusCode: response.status,
        header: Object.fromEntries(response.headers),
      }
    } catch (error) {
      // On unload requests fail first. Wait one tick so that the app doesn't react to that.
      await pause(0)
      throw new KitFailure(controller.signal.aborted ? reason : `request:fail ${String(error)}`)
    } finally {
      clearTimeout(timer)
    }
  }
  const answer = run()
  answer.catch(() => {})
  return { answer, abort: () => stop('request:fail abort') }
}
