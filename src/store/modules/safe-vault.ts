import { defineStore } from 'pinia'
import { ref } from 'vue'
import { globalData } from '@/kit/app'
import { isBackgroundAuthEnabled } from '@/utils/session/startup-password'

const TOKEN_KEY = '__SAFE_BOX_TOKEN__'

/** The vault is open while there is a token; every call sends it. */
export const getSafeBoxToken = (): string => String(globalData[TOKEN_KEY] ?? '')

/** The vault may stay open in the background only if the return is locked. */
export const shouldKeepSafeBoxTokenInBackground = (): boolean =>
  isBackgroundAuthEnabled() && getSafeBoxToken() !== ''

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
