import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { getChannelHeaderValue, resolveRuntimeAppChannel } from '@/config/env'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'
import { call } from '@/utils/request'

const STORAGE_KEY = 'encryption_server_public_key'
const log = logger('[Encryption]')

/** The server's public key, stored across runs and users. */
export const useEncryptionStore = defineStore('encryption', () => {
  const serverPublicKey = ref(String(storage.get(STORAGE_KEY)))
  const isKeyValid = computed(() => serverPublicKey.value !== '')
  let fetching: Promise<boolean> | undefined

  async function fetchKey(): Promise<boolean> {
    if (!getChannelHeaderValue()) await resolveRuntimeAppChannel()
    const options = { needToken: false, encrypt: false, isShowToast: false }
    const [error, data] = await call('server/public_key', undefined, options)
    if (!data?.public_key) {
      log.warn('no server key:', error?.message ?? 'empty answer')
      return false
    }
    serverPublicKey.value = data.public_key
    storage.set(STORAGE_KEY, data.public_key)
    return true
  }

  /** Calls made while a fetch is running share its result. */
  async function fetchServerPublicKey(isForced = false): Promise<boolean> {
    if (isKeyValid.value && !isForced) return true
    fetching ??= fetchKey().finally(() => (fetching = undefined))
    return fetching
  }

  return { serverPublicKey, isKeyValid, fetchServerPublicKey }
})
