import type { Answer, Reason } from '@contract/envelope'
import type { HttpTask, UploadRequest } from '@/kit/http'

export interface RequestOptions {
  /** A path of the backend, or an absolute address. */
  url: string
  method?: string
  data?: object | string
  header?: Record<string, string>
  /** Shows the loading indicator until the answer arrives. */
  loading?: boolean
  /** False for calls without a signed-in user. */
  needToken?: boolean
  timeout?: number
  /**
   * True sends the call a second time if the first has no answer: for changes that can be made twice, such as a like.
   * False marks a call that was sent with a new token.
   */
  retry?: boolean
  /** The call only adds something: however often it is sent until there is an answer, the service adds it once. */
  once?: boolean
  /** False sends the body unencrypted. */
  encrypt?: boolean
  isShowToast?: boolean
  /** Cancels the call and its repetition without a toast. The error has `isAbort`. */
  signal?: AbortSignal
  /** Receives the running task, so that it can be aborted. */
  onRequestTask?: (task: HttpTask) => void
  onResponseMeta?: (meta: { header: Record<string, string>; statusCode: number }) => void
  mock?: boolean
  files?: UploadRequest['files']
  formData?: UploadRequest['formData']
  /** Data of the request hooks for this call. */
  meta?: { sessionKey?: CryptoKey; vaultToken?: string }
}

export interface RequestError {
  /** 0 without an answer of the service itself: it may have done what was asked. */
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

/** The settings and functions that the app passes to the request client. */
export interface RequestConfig {
  baseUrl: string
  timeout?: number
  useMock?: boolean
  mockAdapter?: (
    url: string,
    data: RequestOptions['data'],
  ) => AnswerBody | undefined | Promise<AnswerBody | undefined>
  beforeRequest?: (options: RequestOptions) => Promise<RequestOptions>
  /** `session` is the session in which the call was made. */
  afterResponse?: (body: unknown, options: RequestOptions, session: number) => Promise<unknown>
  /** The value of the header "Authorization"; '' when signed out. */
  getToken: () => string
  /** Changes whenever a session ends. */
  getSession: () => number
  getHeaders?: () => Record<string, string>
  /** While an heir reads what somebody has left to him. */
  getInheritToken?: () => string
  onUnauthorized: () => void
  /** Returns true if the session has a new token. Never throws. Calls made while a refresh is running share it. */
  refreshToken?: () => Promise<boolean>
  showLoading?: () => void
  hideLoading?: () => void
  showToast?: (options: { title: string }) => void
}
