import type { StorageCredential } from '@contract/device'
import { defineStore } from 'pinia'
import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { withTimeout } from '@/kit/with-timeout'
import { call, NO_ANSWER } from '@/utils/request'
import { readTime } from '@/utils/request/server-time'
import { timeWindow } from '@/utils/time-window'
import { useSafeVaultStore } from './safe-vault'
import { useUserStore } from './user'

/** Gives the upload engine access to the object storage for a short time. Never log or store it. */
export interface TosCredential {
  endpoint: string
  region: string
  accessKey: string
  secretKey: string
  securityToken: string
  bucket: string
  expireTime: string
  objectKeyPrefix: string
  /** Sent with every upload. */
  headers: Record<string, string>
}

const MAX_ATTEMPTS = 2
const READY_TIMEOUT = 1200
const DEFAULT_LIFETIME = 15 * 60_000
const MIN_MARGIN = 15_000
const MAX_MARGIN = 5 * 60_000
const OFFLINE = '网络开小差了'
const log = logger('[TosCredential]')

/** How long the credential may be used: by the server's clock, and only until it soon expires. */
function usableTime({ expire_time }: StorageCredential, serverTime: number): number {
  const lifetime = (readTime(expire_time) ?? serverTime + DEFAULT_LIFETIME) - serverTime
  const margin = Math.floor(Math.max(lifetime, MIN_MARGIN) / 4)
  return lifetime - Math.min(MAX_MARGIN, Math.max(MIN_MARGIN, margin))
}

function readCredential(answer: StorageCredential): TosCredential {
  const read = (field: keyof Omit<StorageCredential, 'headers'>) => String(answer[field] ?? '').trim()
  const required = {
    endpoint: read('endpoint'),
    region: read('region'),
    accessKey: read('access_key'),
    secretKey: read('secret_key'),
    securityToken: read('security_token'),
    bucket: read('bucket'),
  }
  if (Object.values(required).includes('')) throw new Error('TOS 临时凭证返回字段不完整')
  return {
    ...required,
    expireTime: read('expire_time'),
    objectKeyPrefix: read('object_key_prefix'),
    headers: { ...answer.headers },
  }
}

/** One for ordinary files and one for the vault's. */
interface Slot {
  credential?: TosCredential
  usable: ReturnType<typeof timeWindow>
  fetching?: Promise<TosCredential>
}

/** The credentials of the object storage. They stay in memory and end with the session. */
export const useTosCredentialStore = defineStore('tosCredential', () => {
  const user = useUserStore()
  const vault = useSafeVaultStore()
  const createSlots = (): [ordinary: Slot, vault: Slot] => [
    { usable: timeWindow(0) },
    { usable: timeWindow(0) },
  ]
  let slots = createSlots()

  async function fetchCredential(slot: Slot, isKms: boolean): Promise<TosCredential> {
    let isAnswered = true
    for (let attempt = 1; attempt <= MAX_ATTEMPTS && slots.includes(slot); attempt++) {
      let serverTime = Date.now()
      const onServerTime = (time: number) => void (serverTime = time)
      const [error, data] = await call('tos/tmp_key', { is_kms: isKms }, { isShowToast: false, onServerTime })
      isAnswered = error?.code !== NO_ANSWER
      try {
        if (!data) throw new Error(error?.message ?? 'TOS 临时凭证返回为空')
        const credential = readCredential(data)
        const time = usableTime(data, serverTime)
        if (time <= 0) throw new Error('TOS 临时凭证已过期')
        // The session may have ended meanwhile.
        if (!slots.includes(slot)) break
        slot.usable.open(time)
        return (slot.credential = credential)
      } catch (failure) {
        log.warn(`no ${isKms ? 'vault' : 'ordinary'} credential:`, (failure as Error).message)
      }
    }
    throw new Error(isAnswered ? 'TOS 临时凭证刷新超过 2 次，请稍后重试' : OFFLINE)
  }

  /**
   * Calls made while a fetch is running share it. `wasRefused`: the storage refuses the last one, and a new one is
   * fetched. Throws if there is no credential.
   */
  async function getCredential(isKms = false, wasRefused = false): Promise<TosCredential> {
    const slot = slots[isKms ? 1 : 0]
    if (wasRefused) slot.credential = undefined
    if (slot.credential && slot.usable.isOpen()) return slot.credential
    slot.fetching ??= fetchCredential(slot, isKms).finally(() => (slot.fetching = undefined))
    return slot.fetching
  }

  /** Like `getCredential`, but a tap waits only a moment. The fetch goes on for the next one. */
  async function ensureCredentialReadyForUpload(isKms = false, wasRefused = false): Promise<TosCredential> {
    const fetched = getCredential(isKms, wasRefused).catch((error: Error) => error)
    const answer = await withTimeout(fetched, READY_TIMEOUT)
    if (answer && !(answer instanceof Error)) return answer
    throw new Error(answer?.message === OFFLINE ? OFFLINE : '上传凭证准备中，请稍后重试')
  }

  /** Fetches what is needed soon, so that the next picker opens at once. Never throws. */
  async function warmupCredentials(): Promise<void> {
    // A vault credential that was fetched while the vault was closed can't read its files.
    const needed = vault.safeBoxToken ? [false, true] : [false]
    if (user.token) await Promise.allSettled(needed.map((isKms) => getCredential(isKms)))
  }

  bus.on('user:session-ended', () => (slots = createSlots()))

  return { getCredential, ensureCredentialReadyForUpload, warmupCredentials }
})
