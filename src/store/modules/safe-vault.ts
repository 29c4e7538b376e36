import { defineStore } from 'pinia'
import { ref } from 'vue'
import { globalData } from '@/kit/app'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'
import { isBackgroundAuthEnabled } from '@/utils/session/startup-password'

export interface SafeVaultItem {
  id: string
  title: string
  description: string
  images: string[]
  category: string
  createdAt: number
}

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

export const useSafeVaultStore = defineStore(
  'safeVault',
  () => {
    const safeBoxToken = ref(getSafeBoxToken())
    const vaultItems = ref<SafeVaultItem[]>([])

    function setSafeBoxToken(token: string): void {
      safeBoxToken.value = token
      globalData[TOKEN_KEY] = token
    }

    function addVaultItem(item: Partial<SafeVaultItem>): void {
      const now = Date.now()
      const defaults = { title: '', description: '', images: [], category: '' }
      vaultItems.value.unshift({ ...defaults, id: `vault_${now}`, createdAt: now, ...item })
    }

    function updateVaultItem(id: string, fields: Partial<SafeVaultItem>): void {
      const item = vaultItems.value.find((one) => one.id === id)
      if (item) Object.assign(item, fields)
    }

    function deleteVaultItem(id: string): void {
      const index = vaultItems.value.findIndex((one) => one.id === id)
      if (index >= 0) vaultItems.value.splice(index, 1)
    }

    function $reset(): void {
      setSafeBoxToken('')
      vaultItems.value = []
    }

    return {
      safeBoxToken,
      vaultItems,
      setSafeBoxToken,
      clearSafeBoxToken: () => setSafeBoxToken(''),
      addVaultItem,
      updateVaultItem,
      deleteVaultItem,
      $reset,
    }
  },
  { persist: { pick: ['vaultItems'] } },
)
