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

const SLOT = '__SAFE_BOX_TOKEN__'
const HAND_OFF = '__SAFE_BOX_TOKEN_TEMP__'
const log = logger('[SafeVault]')

/** The vault is open while this holds a token; the request road sends it along with every call. */
export const getSafeBoxToken = (): string => String(globalData[SLOT] ?? '')

/** The lock on return already guards the vault then. */
export const shouldKeepSafeBoxTokenInBackground = (): boolean =>
  isBackgroundAuthEnabled() && getSafeBoxToken() !== ''

/** A token handed over through the storage counts once, and only for its time. */
export function restoreTempSafeBoxToken(): string {
  const handedOver = storage.get(HAND_OFF)
  storage.remove(HAND_OFF)
  if (!handedOver) return ''
  try {
    const { token = '', expireAt } = JSON.parse(String(handedOver)) as { token?: string; expireAt: number }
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
      globalData[SLOT] = token
    }

    function addVaultItem(item: Partial<SafeVaultItem>): void {
      const now = Date.now()
      const blank = { title: '', description: '', images: [], category: '' }
      vaultItems.value.unshift({ ...blank, id: `vault_${now}`, createdAt: now, ...item })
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
