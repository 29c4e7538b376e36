import type { DisplayProfile, Gender } from '@contract/profile'
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { EnvConfig } from '@/config/env'
import { bus } from '@/kit/bus'
import { fromBase64 } from '@/kit/crypto'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'
import { logoutAndRestart } from '@/utils/logout'
import { clearLogoutRestartGuard, clearStoredSession } from '@/utils/logout-state'
import { call } from '@/utils/request'
import { within } from '@/utils/within'
import { useSafeVaultStore } from './safe-vault'

declare module '@/kit/bus' {
  interface BusEvents {
    /** A new access token: after a sign-in and after every refresh. */
    'user:login-success': void
    /** Whatever is held for a user and outlives a page must go now. */
    'user:session-ended': void
  }
}

export interface UserInfo {
  id?: string
  username?: string
  nickname?: string
  avatar?: string
  phone?: string
  gender?: Gender
  real_name?: string
  is_real_name_auth?: boolean
  desc?: string
  display_profiles?: DisplayProfile[]
  hometown?: string
  school_badges?: string[]
  occupation?: string
  current_company_name?: string
  current_company_title?: string
  hobbies?: string[]
}

/** After so long without an answer the tokens are asked for once more: the service keeps a used one good for a while. */
const REFRESH_PATIENCE = 15_000
const IS_VISIBLE = 'varnel:channel:is_visible'
const INHERIT_MODE = 'varnel:inherit:mode'
/** Cached answers that name no owner in their keys. */
const PERSONAL_CACHES = ['varnelGetUserProfile_', 'varnelListMoments_']
const log = logger('[UserStore]')

/** When a token expires on this device's clock; 0 when nobody can tell, `known` when it says nothing. */
export function parseTokenExpiry(token: string, known = 0): number {
  if (!token) return 0
  const [, payload, signature, ...rest] = token.split('.')
  if (payload === undefined || signature === undefined || rest.length) return known
  try {
    const bytes = fromBase64(payload.replaceAll('-', '+').replaceAll('_', '/'))
    const { exp, iat } = JSON.parse(new TextDecoder().decode(bytes)) as { exp?: number; iat?: number }
    if (!exp) return known
    return iat ? Date.now() + (exp - iat) * 1000 : exp * 1000
  } catch (error) {
    log.error('Failed to parse JWT expiry:', (error as Error).name)
    return 0
  }
}

const isOfficial = () => EnvConfig.appChannel === 'official'

export function defaultChannelVisibility(): boolean {
  return isOfficial() || String(storage.get(IS_VISIBLE)) === 'true'
}

export const useUserStore = defineStore(
  'user',
  () => {
    const token = ref('')
    const refreshToken = ref('')
    const expiresAt = ref(0)
    const userInfo = ref<UserInfo | null>(null)
    /** The app lock was passed in this run. */
    const isUnlocked = ref(false)
    const inheritToken = ref('')
    /** Whether the community may be shown to installs of this channel. */
    const isVisibleForChannel = ref(defaultChannelVisibility())

    let logoutGeneration = 0
    let refreshing: Promise<boolean> | undefined
    let refreshesSent = 0
    let newestRefresh = 0

    function setToken(value: string): void {
      token.value = value
      expiresAt.value = parseTokenExpiry(value, expiresAt.value)
      if (value) bus.emit('user:login-success')
    }

    /** An empty refresh token keeps the one that is there. */
    function setTokens(access: string, refresh: string, { clearLogoutGuard = false } = {}): void {
      if (clearLogoutGuard) clearLogoutRestartGuard()
      setToken(access)
      if (refresh) refreshToken.value = refresh
    }

    function setIsVisibleForChannel(value?: boolean): void {
      isVisibleForChannel.value = isOfficial() || value === true
      if (!isOfficial()) storage.set(IS_VISIBLE, String(isVisibleForChannel.value))
    }

    async function refreshChannelVisibleSilently(): Promise<void> {
      if (!token.value) return
      if (isOfficial()) return setIsVisibleForChannel(true)
      const [error, data] = await call('channel/visible/info', {}, { isShowToast: false })
      if (error) log.warn('the channel stays as it was:', error.message)
      else setIsVisibleForChannel(data?.is_visible_for_channel === true)
    }

    /** One refresh for everybody who asks while it runs; true when the session holds new tokens. */
    function silentRefresh(): Promise<boolean> {
      if (refreshing) return refreshing
      if (!refreshToken.value) return Promise.resolve(false)
      // A call that is refused just as the refresh ends still shares its result.
      const running = refresh().finally(() =>
        setTimeout(() => {
          if (refreshing === running) refreshing = undefined
        }),
      )
      refreshing = running
      return running
    }

    /** The answer may be lost on the way: then everybody who waits shares a second attempt. */
    async function refresh(): Promise<boolean> {
      const startedIn = logoutGeneration
      const first = askForTokens()
      const answer = await within(REFRESH_PATIENCE, first, undefined)
      if (answer !== undefined || logoutGeneration !== startedIn) return answer ?? false
      const second = askForTokens()
      return Promise.race([second, first.then((isDone) => isDone || second)])
    }

    async function askForTokens(): Promise<boolean> {
      const startedIn = logoutGeneration
      const number = ++refreshesSent
      const options = { needToken: false, isShowToast: false }
      const [, data] = await call('token/refresh', { refresh_token: refreshToken.value }, options)
      if (!data?.access_token) return false
      if (!refreshToken.value || logoutGeneration !== startedIn) {
        log.info('Silent refresh result ignored after logout')
        return false
      }
      // A late answer of the first attempt must not take the place of the second one's tokens.
      if (number > newestRefresh) {
        newestRefresh = number
        setTokens(data.access_token, data.refresh_token ?? '')
      }
      return true
    }

    /** Ends the session on this phone, and with it all that belongs to its user. */
    function logout(): void {
      logoutGeneration += 1
      refreshing = undefined
      token.value = ''
      refreshToken.value = ''
      expiresAt.value = 0
      userInfo.value = null
      isUnlocked.value = false
      inheritToken.value = ''
      isVisibleForChannel.value = defaultChannelVisibility()
      clearStoredSession()
      storage.remove(INHERIT_MODE)
      storage.remove(IS_VISIBLE)
      useSafeVaultStore().$reset()
      for (const key of storage.keys()) {
        if (PERSONAL_CACHES.some((prefix) => key.startsWith(prefix))) storage.remove(key)
      }
      bus.emit('user:session-ended')
    }

    function forceLogout(): void {
      logout()
      logoutAndRestart()
    }

    return {
      token,
      refreshToken,
      expiresAt,
      userInfo,
      isUnlocked,
      inheritToken,
      isVisibleForChannel,
      setToken,
      setRefreshToken: (value: string) => void (refreshToken.value = value),
      setTokens,
      setUserInfo: (value: UserInfo | null = null) => void (userInfo.value = value),
      setUnlocked: (value: boolean) => void (isUnlocked.value = value),
      setInheritToken: (value: string) => void (inheritToken.value = value),
      setIsVisibleForChannel,
      refreshChannelVisibleSilently,
      silentRefresh,
      logout,
      forceLogout,
      /** Another number means another session. */
      getSession: () => logoutGeneration,
    }
  },
  { persist: { pick: ['token', 'refreshToken', 'userInfo', 'expiresAt'] } },
)
