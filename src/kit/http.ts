import { controlledAsync, KitFailure } from './controls'
import { pause } from './pause'

interface HttpRequest {
  url: string
  method?: string
  /** Objects are sent as JSON, texts unchanged. */
  data?: unknown
  header?: Record<string, string>
  timeout?: number
  signal?: AbortSignal
}

interface HttpAnswer {
  /** Parsed JSON, or the text if it isn't JSON. */
  data: unknown
  statusCode: number
  header: Record<string, string>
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
export const request = controlledAsync(
  'http.request',
  async ({
    url,
    method = 'GET',
    data,
    header = {},
    timeout = DEFAULT_TIMEOUT,
    signal,
  }: HttpRequest): Promise<HttpAnswer> => {
    const ending = new AbortController()
    const timer = setTimeout(() => ending.abort('timeout'), timeout)
    const abort = () => ending.abort('abort')
    signal?.addEventListener('abort', abort)
    try {
      const response = await fetch(url, {
        method,
        body: method === 'GET' ? undefined : typeof data === 'string' ? data : JSON.stringify(data),
        headers: toHeaders(header),
        signal: ending.signal,
        credentials: 'omit',
      })
      const text = await response.text()
      return {
        data: parseJson(text),
        statusCode: response.status,
        header: Object.fromEntries(response.headers),
      }
    } catch (error) {
      // On unload requests fail first. Wait one tick so that the app doesn't react to that.
      await pause(0)
      throw new KitFailure(`request:fail ${String(ending.signal.reason ?? error)}`)
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', abort)
    }
  },
)
