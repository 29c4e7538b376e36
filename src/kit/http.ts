import { behaviourOf, KitFailure, trace } from './controls'
import { pause } from './pause'

export interface HttpRequest {
  url: string
  method?: string
  /** Objects travel as JSON, texts as written. */
  data?: unknown
  header?: Record<string, string>
  timeout?: number
}

export interface HttpAnswer {
  /** JSON parsed, any other text as text. */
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

/** Header values may hold any text (a phone's market name): they travel as UTF-8 bytes. */
function toHeaders(header: Record<string, string>): Headers {
  const headers = new Headers()
  for (const [name, value] of Object.entries(header)) {
    headers.set(name, String.fromCharCode(...encoder.encode(value)))
  }
  return headers
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** Every HTTP status is an answer; only a lost connection, a time-out and an abort are failures. */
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
  const stop = (why: string) => {
    reason = why
    controller.abort()
  }
  const timer = setTimeout(() => stop('request:fail timeout'), timeout)
  const run = async (): Promise<HttpAnswer> => {
    const told = behaviourOf(operation)
    if (told?.delay) await pause(told.delay)
    if (told?.fails) throw new KitFailure(told.fails)
    if (told?.answer) return told.answer as HttpAnswer
    try {
      const headers = toHeaders(header)
      const response = await fetch(url, { ...init, headers, signal: controller.signal, credentials: 'omit' })
      const text = await response.text()
      return { data: parsed(text), statusCode: response.status, header: Object.fromEntries(response.headers) }
    } catch (error) {
      // When the program ends, its calls fail first; it has no next moment in which to act on that.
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
