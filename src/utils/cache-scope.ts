import { EnvConfig } from '@/config/env'
import { runAndLog } from '@/kit/errors'
import { logger } from '@/kit/log'
import { storage, type StoredValues } from '@/kit/storage'
import { readStoredSession } from './logout-state'
import { happenedWithin } from './time-window'

/** Cached answers, so that a page shows at once. Each belongs to one user, one build and one server. */
export interface ScopedCacheEntry<Data> {
  data: Data
  timestamp: number
  userId: string
  scope: string
}

const WEEK = 7 * 24 * 60 * 60 * 1000
const log = logger('[Cache]')

/** Without a user id the stored session names the user. */
export function buildCacheScope(userId?: string): string {
  const { mode, apiBaseUrl, useMock } = EnvConfig
  const user = userId?.trim() ? `uid:${userId.trim()}` : storedUser()
  return [mode.trim() || 'unknown', apiBaseUrl.trim(), useMock ? 'mock' : 'live', user].join('|')
}

function storedUser(): string {
  const { token, userInfo } = readStoredSession() ?? {}
  const id = String(userInfo?.id ?? '').trim()
  return id ? `uid:${id}` : token?.trim() ? 'logged-in' : 'anonymous'
}

type ScopedKey =
  | `varnel:home_page:${string}`
  | `varnel:home_moment_list:${string}`
  | `varnelListMomentsSocial_${string}`
  | `varnel:settings:collection:${string}`
  | `varnel:key_day:categories:${string}`
  | `varnel:key_day:list:${string}`
type DataOf<K extends ScopedKey> = StoredValues[K] extends ScopedCacheEntry<infer Data> ? Data : never

export function readScopedCache<K extends ScopedKey>(
  key: K,
  userId: string,
  lifetime = WEEK,
): DataOf<K> | undefined {
  const read = () => {
    const entry = storage.get(key) as ScopedCacheEntry<DataOf<K>> | ''
    if (!entry) return undefined
    const isFresh = happenedWithin(lifetime, entry.timestamp)
    if (!isFresh) storage.remove(key)
    return isFresh && entry.userId === userId && entry.scope === buildCacheScope(userId)
      ? entry.data
      : undefined
  }
  return userId ? runAndLog(read, log.error, 'not read:', key) : undefined
}

export function writeScopedCache<K extends ScopedKey>(key: K, userId: string, data?: DataOf<K>): void {
  if (!userId || !data) return
  const scope = buildCacheScope(userId)
  const entry: ScopedCacheEntry<DataOf<K>> = { data, timestamp: Date.now(), userId, scope }
  runAndLog(() => storage.set(key, entry as StoredValues[K]), log.error, 'not written:', key)
}

export function clearCacheByPrefix(prefix: string): void {
  const clear = () => {
    for (const key of storage.keys()) if (key.startsWith(prefix)) storage.remove(key)
  }
  runAndLog(clear, log.error, 'not cleared:', prefix)
}

/** For an account that is closed. */
export function clearUserCaches(userId: string): void {
  const isOwn = (key: string) => [':', '_'].some((end) => `${key}:`.includes(`|uid:${userId}${end}`))
  for (const key of storage.keys()) if (isOwn(key)) storage.remove(key)
}

/** Changes the data of all entries with this prefix. They keep their age. */
export function changeCachesByPrefix<K extends ScopedKey>(
  prefix: K,
  change: (data: DataOf<K>, key: string) => DataOf<K>,
): void {
  const changeAll = () => {
    for (const key of storage.keys()) {
      if (!key.startsWith(prefix)) continue
      const entry = storage.get(key as K) as ScopedCacheEntry<DataOf<K>>
      storage.set(key as K, { ...entry, data: change(entry.data, key) } as StoredValues[K])
    }
  }
  runAndLog(changeAll, log.error, 'not changed:', prefix)
}
