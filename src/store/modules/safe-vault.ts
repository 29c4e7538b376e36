import { defineStore } from 'pinia'
import { ref } from 'vue'

/** The vault is open while there is a token; every call sends it. It is never stored: after a start the vault is closed. */
export const useSafeVaultStore = defineStore('safeVault', () => {
  const safeBoxToken = ref('')

  const setSafeBoxToken = (token: string): void => void (safeBoxToken.value = token)
  const clearSafeBoxToken = (): void => setSafeBoxToken('')

  return { safeBoxToken, setSafeBoxToken, clearSafeBoxToken }
})
