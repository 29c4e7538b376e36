import type { Answer, Reason } from '@contract/envelope'

export interface CallOptions {
  /**
   * Has no default, so that nobody forgets it. True: the user tapped for this call and the page itself wouldn't show
   * the error. False: all other calls (at the start, after a return, by a timer, or where the list or page shows the
   * error), because a toast covers the screen and takes the next tap.
   */
  isShowToast: boolean
  header?: Record<string, string>
  /** False for calls without a signed-in user. */
  needToken?: boolean
  /** Sends the call a second time if the first has no answer: for changes that can be made twice, such as a like. */
  retry?: boolean
  /** False sends the body unencrypted. */
  encrypt?: boolean
  /** Cancels the call and its repetition without a toast. The error has `isAbort`. */
  signal?: AbortSignal
  /** Gets the time of the answer by the service's clock, in ms: the phone's clock may be wrong. */
  onServerTime?: (time: number) => void
}

export interface RequestOptions extends CallOptions {
  /** Below the address of the service. */
  url: string
  data?: object
  /** Data of the request hooks for this call. */
  meta?: { sessionKey?: CryptoKey; vaultToken?: string }
}

/** The code of an error without an answer of the service itself: it may have done what was asked. */
export const NO_ANSWER = 0

export interface RequestError {
  code?: number
  message: string
  reason?: Reason
  /** The app has already reacted to the answer. */
  isHandled?: boolean
  isAbort?: boolean
}

/** Callers check `error` first. Nothing is thrown. */
export type RequestResult<Data = unknown> = [error: RequestError | undefined, data: Data | undefined]

export type AnswerBody = Partial<Answer<unknown>> & { isHandled?: boolean }

/** What requests need from the app. */
export interface RequestConfig {
  baseUrl: string
  /** Answers calls in place of the service. */
  mockAdapter?: (
    url: string,
    data: RequestOptions['data'],
  ) => AnswerBody | undefined | Promise<AnswerBody | undefined>
  beforeRequest: (options: RequestOptions) => Promise<RequestOptions>
  /** `session` is the session in which the call was made. */
  afterResponse: (body: unknown, options: RequestOptions, session: number) => Promise<AnswerBody | undefined>
  /** The value of the header "Authorization"; '' when signed out. */
  getToken: () => string
  /** Changes whenever a session ends. */
  getSession: () => number
  getHeaders: () => Record<string, string>
  /** While an heir reads what somebody has left to him. */
  getInheritToken: () => string
  /** The service refuses the session. */
  onUnauthorized: () => void
  /** Returns true if the session has a new token. Never throws. Calls made while a refresh is running share it. */
  refreshToken: () => Promise<boolean>
  showToast: (options: { title: string }) => void
}

let config: RequestConfig | undefined

export const setConfig = (settings: RequestConfig): void => void (config = settings)

export function getConfig(): RequestConfig {
  if (!config) throw new Error('Call setupRequest() before any call.')
  return config
}
