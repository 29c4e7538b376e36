import { REASON, type SealedAnswer } from '@contract/envelope'
import { globalData } from '@/kit/app'
import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { pageList } from '@/kit/pages'
import { storage } from '@/kit/storage'
import { EnvConfig } from '@/config/env'
import { deviceHeaders } from './device-headers'
import { eciesDecrypt, eciesEncrypt } from './ecies'
import { isLogoutRestartPending } from './logout'
import { isLaunchPageActive, isLogoutRestartGuardActive, storeLogoutMessage } from './logout-state'
import { getCachedOaid, resolveOaid } from './oaid'
import { askForRealName } from './real-name-prompt'
import {
  refreshTokenAcrossEngines,
  setConfig,
  type AnswerBody,
  type RequestConfig,
  type RequestOptions,
} from './request'
import { getSystemInfoCached } from './system-info'
import { toastHelper } from './toast'

declare module '@/kit/bus' {
  interface BusEvents {
    /** Why the session ended, for the launch page that is already there. */
    'varnel:logout:message': string
  }
}

/** What the request road needs of the stores above it. */
interface Upstairs {
  user: {
    readonly token: string
    readonly expiresAt: number
    readonly inheritToken: string
    getSession: () => number
    silentRefresh: () => Promise<boolean>
    logout: () => void
    forceLogout: () => void
  }
  encryption: {
    readonly serverPublicKey: string
    fetchServerPublicKey: (isForced?: boolean) => Promise<boolean>
  }
  mockAdapter?: RequestConfig['mockAdapter']
}

const TIMEOUT = 60_000
const REFRESH_AHEAD = 30_000
const KEY_RENEWAL_ONCE_IN = 60_000
const ENDING = 1000
const SESSION_ENDED = '登录已失效，请重新登录'
const log = logger('[Request]')

/** Opens the road to the backend: from here on `request` and `call` work. */
export function setupRequest({ user, encryption, mockAdapter }: Upstairs): void {
  let isEnding = false
  let keyRenewedAt = 0

  const isLeaving = () => isLogoutRestartPending() || isLogoutRestartGuardActive()

  /** However many calls fail together, the session ends once, with one message. */
  function handleTokenInvalid(reason: string, message = SESSION_ENDED): void {
    if (isLeaving()) return toastHelper.hideToast()
    if (isEnding) return
    isEnding = true
    setTimeout(() => (isEnding = false), ENDING)
    log.warn('the session ends:', reason)
    toastHelper.hideToast()
    toastHelper.hideLoading()
    const top = pageList().at(-1)
    if (top ? top.route === 'pages/launch/index' : isLaunchPageActive()) {
      user.logout()
      bus.emit('varnel:logout:message', message)
    } else {
      storeLogoutMessage(message)
      user.forceLogout()
    }
  }

  async function beforeRequest(options: RequestOptions): Promise<RequestOptions> {
    const { data, needToken = true, encrypt = true } = options
    if (!encrypt) return options
    const isExpiring = user.expiresAt > 0 && Date.now() + REFRESH_AHEAD > user.expiresAt
    if (needToken && user.token && isExpiring) await refreshTokenAcrossEngines()
    if (!(await encryption.fetchServerPublicKey())) {
      throw new Error('Encryption Failed: Unable to fetch Server Public Key')
    }
    const plaintext = typeof data === 'string' && data ? data : JSON.stringify(data || {})
    try {
      const { envelope, sessionKey } = await eciesEncrypt(plaintext, encryption.serverPublicKey)
      return {
        ...options,
        data: envelope,
        header: { ...options.header, 'Content-Type': 'application/json', 'X-Encrypted': 'true' },
        meta: { ...options.meta, sessionKey },
      }
    } catch (error) {
      if (/Key|Curve/.test(String(error))) await encryption.fetchServerPublicKey(true)
      throw error
    }
  }

  async function afterResponse(body: unknown, { meta }: RequestOptions, session: number): Promise<unknown> {
    if (isTokenInvalid(body)) return endSession(body, session)
    if (!meta?.sessionKey) return body
    if (!isSealed(body)) {
      if ((body as AnswerBody | null)?.reason === REASON.KEY_CHANGED) await renewKey()
      return body
    }
    const opened = await open(body, meta.sessionKey)
    if (isTokenInvalid(opened)) return endSession(opened, session)
    if (opened?.code !== 403 || opened.reason !== REASON.REAL_NAME) return opened
    if (session === user.getSession()) void askForRealName()
    return { ...opened, isHandled: true }
  }

  function endSession(body: AnswerBody, session: number): AnswerBody {
    if (session === user.getSession()) handleTokenInvalid('the service knows the token no more')
    return { ...body, isHandled: true }
  }

  async function open(body: SealedAnswer, sessionKey: CryptoKey): Promise<AnswerBody | null> {
    try {
      return JSON.parse(await eciesDecrypt(body, sessionKey)) as AnswerBody | null
    } catch (error) {
      log.error('an answer cannot be opened:', error)
      await renewKey()
      throw new Error('Response Decryption Failed', { cause: error })
    }
  }

  /** The server may have a new key; an answer that somebody spoiled must not make us ask for it all the time. */
  async function renewKey(): Promise<void> {
    if (Date.now() - keyRenewedAt < KEY_RENEWAL_ONCE_IN) return
    keyRenewedAt = Date.now()
    await encryption.fetchServerPublicKey(true)
  }

  function getHeaders(): Record<string, string> {
    const system = getSystemInfoCached()
    void resolveOaid(system)
    return {
      ...deviceHeaders(system),
      OAID: getCachedOaid(),
      'Safe-Box-Token': String(globalData.__SAFE_BOX_TOKEN__ ?? ''),
      'Inherit-Token': user.inheritToken,
    }
  }

  const mockSwitch = storage.get('ENABLE_MOCK')
  setConfig({
    baseUrl: EnvConfig.apiBaseUrl,
    timeout: TIMEOUT,
    useMock: mockSwitch === '' ? EnvConfig.useMock : Boolean(mockSwitch),
    mockAdapter,
    beforeRequest,
    afterResponse,
    getToken: () => user.token && `Bearer ${user.token}`,
    getSession: user.getSession,
    getHeaders,
    onUnauthorized: () => handleTokenInvalid('401 Unauthorized detected'),
    refreshToken: user.silentRefresh,
    showLoading: () => toastHelper.showLoading(),
    hideLoading: toastHelper.hideLoading,
    showToast: (options) =>
      isEnding || isLeaving() ? toastHelper.hideToast() : toastHelper.showToast(options),
  })
  bus.on('privacy-consent:granted', () => void resolveOaid(getSystemInfoCached()))
  void resolveOaid(getSystemInfoCached())
}

function isTokenInvalid(body: unknown): body is AnswerBody {
  const { code, reason, message, msg } = (body ?? {}) as AnswerBody & { msg?: string }
  return code === 401 && (reason === REASON.TOKEN_INVALID || String(message ?? msg).includes('无效token'))
}

function isSealed(body: unknown): body is SealedAnswer {
  const { nonce, ciphertext } = (body ?? {}) as Partial<SealedAnswer>
  return Boolean(nonce && ciphertext)
}
