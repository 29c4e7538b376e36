import { EnvConfig } from '@/config/env'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'

/** Answers kept to show a page at once. Each belongs to one user, one build and one server, for a week. */
export interface ScopedCacheEntry<Data> {
  data: Data
  timestamp: number
  userId: string
  scope: string
}

const LIFE = 7 * 24 * 60 * 60 * 1000
const log = logger('[Cache]')

/** Without a user id the stored session tells whose cache it is. */
export function buildCacheScope(userId?: string): string {
  const { mode, apiBaseUrl, useMock } = EnvConfig
  const user = userId?.trim() ? `uid:${userId.trim()}` : storedUser()
  return [mode.trim() || 'unknown', apiBaseUrl.trim(), useMock ? 'mock' : 'live', user].join('|')
}

function storedUser(): string {
  try {
    const stored = storage.get('user')
    const session = (typeof stored === 'string' ? JSON.parse(stored || 'null') : stored) as {
      token?: string
      userInfo?: { id?: string }
    } | null
    const id = session?.userInfo?.id?.trim()
    return id ? `uid:${id}` : session?.token?.trim() ? 'logged-in' : 'anonymous'
  } catch (error) {
    log.error('the stored session cannot be read:', (error as Error).name)
    return 'anonymous'
  }
}

export function readScopedCache<Data>(key: string, userId: string): Data | undefined {
  if (!userId) return undefined
  try {
    const entry = storage.get(key) as ScopedCacheEntry<Data> | ''
    if (!entry) return undefined
    const isFresh = Date.now() - entry.timestamp <= LIFE
    if (!isFresh) storage.remove(key)
    else if (entry.userId === userId && entry.scope === buildCacheScope(userId)) return entry.data
  } catch (error) {
    log.error('not read:', key, error)
  }
  return undefined
}

export function writeScopedCache<Data>(key: string, userId: string, data: Data | undefined): void {
  if (!userId || !data) return
  try {
    const entry: ScopedCacheEntry<Data> = {
      data,
      timestamp: Date.now(),
      userId,
      scope: buildCacheScope(userId),
    }
    storage.set(key, entry)
  } catch (error) {
    log.error('not written:', key, error)
  }
}

export function clearCacheByPrefix(prefix: string): void {
  try {
    for (const key of storage.keys()) if (key.startsWith(prefix)) storage.remove(key)
  } catch (error) {
    log.error('not cleared:', prefix, error)
  }
}
