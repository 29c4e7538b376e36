import type { Answer, Reason } from '@contract/envelope'
import type { HttpTask, UploadRequest } from '@/kit/http'

export interface RequestOptions {
  /** A path of the backend, or an absolute address. */
  url: string
  method?: string
  data?: object | string
  header?: Record<string, string>
  /** Shows the loading indicator until the answer is there. */
  loading?: boolean
  /** False for calls that go out without a signed-in user. */
  needToken?: boolean
  timeout?: number
  /** True sends the call once more after a failure; false marks such a second call. */
  retry?: boolean
  /** False sends the body in clear. */
  encrypt?: boolean
  isShowToast?: boolean
  /** Ends the call, and also a second attempt of it, without a toast: the answer is an error with `isAbort`. */
  signal?: AbortSignal
  /** Hands over the running task, for aborting it. */
  onRequestTask?: (task: HttpTask) => void
  onResponseMeta?: (meta: { header: Record<string, string>; statusCode: number }) => void
  mock?: boolean
  files?: UploadRequest['files']
  formData?: UploadRequest['formData']
  /** Scratch space of the hooks; it lives as long as the call. */
  meta?: { sessionKey?: CryptoKey }
}

export interface RequestError {
  code?: number
  message: string
  reason?: Reason
  /** The app has already done what the answer asks for. */
  isHandled?: boolean
  isAbort?: boolean
}

/** Callers test the first place; nothing is ever thrown. */
export type RequestResult<Data = unknown> = [error: RequestError | undefined, data: Data | undefined]

export type AnswerBody = Partial<Answer<unknown>> & { isHandled?: boolean }

/** What the app gives the client at its start. */
export interface RequestConfig {
  baseUrl: string
  timeout?: number
  useMock?: boolean
  mockAdapter?: (
    url: string,
    data: RequestOptions['data'],
  ) => AnswerBody | undefined | Promise<AnswerBody | undefined>
  beforeRequest?: (options: RequestOptions) => Promise<RequestOptions>
  /** `session` is the one in which the call was made. */
  afterResponse?: (body: unknown, options: RequestOptions, session: number) => Promise<unknown>
  /** The value of "Authorization", empty when signed out. */
  getToken: () => string
  /** Changes whenever a session ends. */
  getSession: () => number
  getHeaders?: () => Record<string, string>
  onUnauthorized: () => void
  /** True when the session holds a fresh token. Never fails; while one refresh runs, everybody gets its answer. */
  refreshToken?: () => Promise<boolean>
  showLoading?: () => void
  hideLoading?: () => void
  showToast?: (options: { title: string }) => void
}
