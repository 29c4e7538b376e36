import type { DisplayProfile, Gender } from '@contract/profile'
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { EnvConfig } from '@/config/env'
import { bus } from '@/kit/bus'
import { fromBase64 } from '@/kit/crypto'
import { logger } from '@/kit/log'
import { pause } from '@/kit/pause'
import { storage } from '@/kit/storage'
import { withTimeout } from '@/kit/with-timeout'
import { text } from '@/utils/answers'
import { logoutAndRestart } from '@/utils/logout'
import { clearLogoutRestartGuard, clearStoredSession, forgetLogoutMessage } from '@/utils/logout-state'
import { call } from '@/utils/request'
import { fetchUser } from '@/utils/session/sign-in'
import { useSafeVaultStore } from './safe-vault'

declare module '@/kit/bus' {
  interface BusEvents {
    /** A new access token, after a sign-in or a refresh. */
    'user:login-success': void
    /** Delete all data of this user that outlives a page. */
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
  ip_location?: string
  /** Those who have left something to the user. */
  inherit_relations?: { id: string; name: string }[]
}

/** Then ask again: the answer may be lost, and a used refresh token stays valid for a while. */
const REFRESH_TIMEOUT = 15_000
const REFRESH_PAUSE = 1000
/** A token is renewed this long before its end, in ms. */
const REFRESH_AHEAD = 30_000
const IS_VISIBLE_KEY = 'varnel:channel:is_visible'
const INHERIT_MODE_KEY = 'varnel:inherit:mode'
/** Caches of older versions, without the user's id in their keys. */
const PERSONAL_CACHES = ['varnelGetUserProfile_', 'varnelListMoments_']
const log = logger('[UserStore]')

/** When a token expires by this device's clock: 0 if unreadable, `known` if the token names no end. */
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

function defaultChannelVisibility(): boolean {
  return isOfficial() || String(storage.get(IS_VISIBLE_KEY)) === 'true'
}

export const useUserStore = defineStore(
  'user',
  () => {
    const token = ref('')
    const refreshToken = ref('')
    const expiresAt = ref(0)
    const userInfo = ref<UserInfo | null>(null)
    const inheritToken = ref('')
    /** Whether installs from this channel may show the community. */
    const isVisibleForChannel = ref(defaultChannelVisibility())

    let logoutGeneration = 0
    let refreshing: Promise<boolean> | undefined
    let asking: ReturnType<typeof fetchUser> | undefined
    let lastRefreshNumber = 0
    let usedRefreshNumber = 0

    function setToken(value: string): void {
      token.value = value
      expiresAt.value = parseTokenExpiry(value, expiresAt.value)
      if (value) bus.emit('user:login-success')
    }

    /**
     * An empty refresh token doesn't replace the old one. `clearLogoutGuard` is for sign-ins: it also ends the session
     * before this one.
     */
    function setTokens(access: string, refresh: string, { clearLogoutGuard = false } = {}): void {
      if (clearLogoutGuard) {
        clearLogoutRestartGuard()
        forgetLogoutMessage()
        if (token.value) logout()
      }
      setToken(access)
      if (refresh) refreshToken.value = refresh
    }

    function setIsVisibleForChannel(value?: boolean): void {
      isVisibleForChannel.value = isOfficial() || value === true
      if (!isOfficial()) storage.set(IS_VISIBLE_KEY, String(isVisibleForChannel.value))
    }

    async function refreshChannelVisibleSilently(): Promise<void> {
      if (!token.value) return
      if (isOfficial()) return setIsVisibleForChannel(true)
      const [error, data] = await call('channel/visible/info', {}, { isShowToast: false })
      if (error) log.warn('the channel did not change:', error.message)
      else setIsVisibleForChannel(data?.is_visible_for_channel === true)
    }

    /**
     * Asks the service who has signed in, if the session doesn't name the user: caches, the moment list and the startup
     * password need the id. Returns false if that failed.
     */
    async function ensureUserKnown(): Promise<boolean> {
      if (userInfo.value?.id) return true
      asking ??= fetchUser().finally(() => (asking = undefined))
      const known = await asking
      if (known && !userInfo.value?.id) userInfo.value = { ...userInfo.value, ...known }
      return known !== undefined
    }

    /** Raised by each change of `userInfo`. */
    let infoVersion = 0

    function setUserInfo(value: UserInfo | null = null): void {
      infoVersion++
      userInfo.value = value
    }

    const isTokenExpiring = () => expiresAt.value > 0 && Date.now() + REFRESH_AHEAD > expiresAt.value

    /** Calls made while a refresh is running share it. Returns true if the session has new tokens. */
    function silentRefresh(): Promise<boolean> {
      if (refreshing) return refreshing
      if (!refreshToken.value) return Promise.resolve(false)
      // A call that gets its 401 just as the refresh ends still shares the result.
      const running = refresh().finally(() =>
        setTimeout(() => {
          if (refreshing === running) refreshing = undefined
        }),
      )
      refreshing = running
      return running
    }

    /** Asks a second time after a failure or a silence. The first renewal or refusal decides. */
    async function refresh(): Promise<boolean> {
      const generation = logoutGeneration
      const first = askForTokens()
      const answer = await withTimeout(first, REFRESH_TIMEOUT)
      if (answer !== undefined) return answer
      await pause(REFRESH_PAUSE)
      if (logoutGeneration !== generation) return false
      // `any` skips a request that failed.
      const decisions = [first, askForTokens()].map(
        async (asked) => (await asked) ?? Promise.reject(new Error('no decision')),
      )
      return Promise.any(decisions).catch(() => false)
    }

    /** Returns false if the service refuses the refresh token, and undefined after any other failure. */
    async function askForTokens(): Promise<boolean | undefined> {
      const generation = logoutGeneration
      const number = ++lastRefreshNumber
      const options = { needToken: false, isShowToast: false }
      const [error, data] = await call('token/refresh', { refresh_token: refreshToken.value }, options)
      if (!data?.access_token) return error?.code === 401 ? false : undefined
      if (!refreshToken.value || logoutGeneration !== generation) {
        log.info('Silent refresh result ignored after logout')
        return false
      }
      // A late answer to the first request must not replace the tokens of the second.
      if (number > usedRefreshNumber) {
        usedRefreshNumber = number
        setTokens(data.access_token, data.refresh_token ?? '')
      }
      return true
    }

    /** Ends the session on this phone and deletes the user's data. */
    function logout(): void {
      logoutGeneration += 1
      refreshing = asking = undefined
      token.value = ''
      refreshToken.value = ''
      expiresAt.value = 0
      userInfo.value = null
      inheritToken.value = ''
      isVisibleForChannel.value = defaultChannelVisibility()
      clearStoredSession()
      storage.remove(INHERIT_MODE_KEY)
      storage.remove(IS_VISIBLE_KEY)
      useSafeVaultStore().clearSafeBoxToken()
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
      isTokenExpiring,
      userInfo,
      inheritToken,
      isVisibleForChannel,
      setToken,
      setTokens,
      setUserInfo,
      /** An answer that was asked for before a change must not take it back. */
      getInfoVersion: () => infoVersion,
      setInheritToken: (value: string) => void (inheritToken.value = value),
      refreshChannelVisibleSilently,
      ensureUserKnown,
      silentRefresh,
      logout,
      forceLogout,
      /** Changes whenever a session ends. */
      getSession: () => logoutGeneration,
    }
  },
  {
    persist: {
      pick: ['token', 'refreshToken', 'userInfo', 'expiresAt'],
      // Older versions stored the id as the service sent it, which could be a number.
      afterHydrate({ store }) {
        const { userInfo } = store as unknown as { userInfo: UserInfo | null }
        if (userInfo) userInfo.id = text(userInfo.id)
      },
    },
  },
)
