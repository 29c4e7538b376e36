import { defineStore } from 'pinia'
import { ref } from 'vue'
import { globalData } from '@/kit/app'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'
import { isBackgroundAuthEnabled } from '@/utils/session/startup-password'

const TOKEN_KEY = '__SAFE_BOX_TOKEN__'
const TEMP_TOKEN_KEY = '__SAFE_BOX_TOKEN_TEMP__'
const log = logger('[SafeVault]')

/** The vault is open while there is a token; every call sends it. */
export const getSafeBoxToken = (): string => String(globalData[TOKEN_KEY] ?? '')

/** The vault may stay open in the background only if the return is locked. */
export const shouldKeepSafeBoxTokenInBackground = (): boolean =>
  isBackgroundAuthEnabled() && getSafeBoxToken() !== ''

/** Reads and deletes a token that was left in the storage; '' if it has expired. */
export function restoreTempSafeBoxToken(): string {
  const stored = storage.get(TEMP_TOKEN_KEY)
  storage.remove(TEMP_TOKEN_KEY)
  if (!stored) return ''
  try {
    const { token = '', expireAt } = JSON.parse(String(stored)) as { token?: string; expireAt: number }
    return Date.now() > expireAt ? '' : token
  } catch (error) {
    log.error('Failed to restore temp token:', (error as Error).name)
    return ''
  }
}

/** The token is never stored: after a start the vault is closed. */
export const useSafeVaultStore = defineStore('safeVault', () => {
  const safeBoxToken = ref(getSafeBoxToken())

  function setSafeBoxToken(token: string): void {
    safeBoxToken.value = token
    globalData[TOKEN_KEY] = token
  }
  const clearSafeBoxToken = () => setSafeBoxToken('')

  return { safeBoxToken, setSafeBoxToken, clearSafeBoxToken, $reset: clearSafeBoxToken }
})
