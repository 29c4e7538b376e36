import { REASON } from '@contract/envelope'
import { EnvConfig } from '@/config/env'
import { mockAdapter } from '@/config/mock-adapter'
import { bus } from '@/kit/bus'
import { endInheritedPages } from './navigation/inherited-pages'
import { type AnswerBody, type RequestOptions, setConfig } from './request'
import { deviceHeaders } from './request/device-headers'
import { getCachedOaid, resolveOaid } from './request/oaid'
import { sealedCalls, type ServerKey } from './request/sealed-calls'
import { handleTokenInvalid, isSessionEnding } from './session/end-session'
import { askForRealName } from './session/real-name-prompt'
import { getSystemInfoCached } from './system-info'
import { toastHelper } from './toast'

/** The stores that requests need. */
interface Stores {
  user: {
    readonly token: string
    readonly expiresAt: number
    isTokenExpiring: () => boolean
    readonly inheritToken: string
    getSession: () => number
    silentRefresh: () => Promise<boolean>
    logout: () => void
    forceLogout: () => void
  }
  encryption: ServerKey
  vault: { readonly safeBoxToken: string; clearSafeBoxToken: () => void }
}

/** Must run before the first call. */
export function setupRequest({ user, encryption, vault }: Stores): void {
  const { sealCall, openAnswer } = sealedCalls(encryption)

  async function beforeRequest(options: RequestOptions): Promise<RequestOptions> {
    const { needToken = true, encrypt = true } = options
    if (!encrypt) return options
    const meta = { ...options.meta, vaultToken: vault.safeBoxToken }
    if (needToken && user.token && user.isTokenExpiring()) {
      const isRefreshed = user.silentRefresh()
      // Until the old token expires, calls go out with it.
      if (Date.now() >= user.expiresAt) await isRefreshed
    }
    return sealCall({ ...options, meta })
  }

  async function afterResponse(
    body: unknown,
    options: RequestOptions,
    session: number,
  ): Promise<AnswerBody | undefined> {
    const answer = await openAnswer(body, options)
    const appAction = appActionFor(answer, options, answer !== body)
    if (!appAction) return answer
    if (session === user.getSession()) appAction()
    return { ...answer, isHandled: true }
  }

  /** Some answers need an action of the whole app: sign out, real-name check, or close the vault. */
  function appActionFor(
    answer: AnswerBody | undefined,
    { meta, needToken = true }: RequestOptions,
    wasSealed: boolean,
  ): (() => void) | undefined {
    if (needToken && isTokenInvalid(answer)) return () => handleTokenInvalid(user)
    const { code, reason } = answer ?? {}
    if (!wasSealed || code !== 403) return undefined
    if (reason === REASON.REAL_NAME) return askForRealName
    if (reason === REASON.INHERIT_TOKEN_INVALID) return endInheritedPages
    if (reason !== REASON.SAFE_BOX_TOKEN_INVALID) return undefined
    // The user may have opened the vault again meanwhile.
    return () => {
      if (meta?.vaultToken === vault.safeBoxToken) vault.clearSafeBoxToken()
    }
  }

  function getHeaders(): Record<string, string> {
    const system = getSystemInfoCached()
    void resolveOaid(system)
    return {
      ...deviceHeaders(system),
      OAID: getCachedOaid(),
      'Safe-Box-Token': vault.safeBoxToken,
    }
  }

  setConfig({
    baseUrl: EnvConfig.apiBaseUrl,
    mockAdapter: EnvConfig.useMock ? mockAdapter : undefined,
    beforeRequest,
    afterResponse,
    getToken: () => user.token && `Bearer ${user.token}`,
    getSession: user.getSession,
    getHeaders,
    getInheritToken: () => user.inheritToken,
    onUnauthorized: () => handleTokenInvalid(user),
    refreshToken: user.silentRefresh,
    showToast: (options) => (isSessionEnding() ? toastHelper.hideToast() : toastHelper.showToast(options)),
  })
  const findOaid = () => void resolveOaid(getSystemInfoCached())
  bus.on('privacy-consent:granted', findOaid)
  findOaid()
}

function isTokenInvalid(answer?: AnswerBody & { msg?: string }): boolean {
  const { code, reason, message, msg } = answer ?? {}
  return code === 401 && (reason === REASON.TOKEN_INVALID || String(message ?? msg).includes('无效token'))
}
