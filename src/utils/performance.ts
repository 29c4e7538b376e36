import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'
import { analytics } from './analytics'
import { buildCacheScope } from './cache-scope'
import { hasPrivacyConsent } from './privacy-consent'
import type { RequestResult } from './request'

const log = logger('[Performance]')
const readNumber = (key: `performance_${string}`): number => Number(storage.get(key)) || 0

const markKey = (id: string) => `performance_${id}` as const
const lastKey = (name: string) => `performance_last_${name}` as const

/** Times between two places of the program: a mark ends by its name or by the id that its start gave. */
export const performanceMarks = {
  start(name: string): string {
    const startedAt = Date.now()
    const id = `${name}_${startedAt}`
    storage.set(markKey(id), startedAt)
    storage.set(lastKey(name), id)
    return id
  },

  /** In ms; 0 for a mark that was never started. */
  end(nameOrId: string): number {
    const id = readNumber(markKey(nameOrId)) ? nameOrId : String(storage.get(lastKey(nameOrId)))
    const startedAt = readNumber(markKey(id))
    storage.remove(markKey(id))
    storage.remove(lastKey(nameOrId))
    return startedAt && Date.now() - startedAt
  },
}

/** From the start to the first screen that can be used, without the time that the person took to unlock. */
const STARTED_AT = 'performance_home_page_load_started_at'
const COLD_STARTED_AT = 'performance_first_screen_total_started_at'
const AUTH_DURATION = 'performance_home_page_load_auth_duration'
const AUTH_ENTERED_AT = 'performance_home_page_load_auth_entered_at'

export function startHomeLoadMarks(now = Date.now(), coldStartedAt = 0): void {
  storage.set(STARTED_AT, now)
  storage.set(COLD_STARTED_AT, Math.max(coldStartedAt, 0))
  storage.set(AUTH_DURATION, 0)
  storage.remove(AUTH_ENTERED_AT)
}

export function ensureHomeLoadStarted(now = Date.now()): void {
  if (!readNumber(STARTED_AT)) startHomeLoadMarks(now)
}

/** When the phone began to start the app, before any script ran. */
export function setColdStartTime(startedAt: number): void {
  if (startedAt > 0) storage.set(COLD_STARTED_AT, startedAt)
}

export function markAuthEntered(now = Date.now()): void {
  ensureHomeLoadStarted(now)
  if (!readNumber(AUTH_ENTERED_AT)) storage.set(AUTH_ENTERED_AT, now)
}

/** Answers how long unlocking has taken so far. */
export function closeAuthInterval(now = Date.now()): number {
  const enteredAt = readNumber(AUTH_ENTERED_AT)
  const duration = readNumber(AUTH_DURATION) + (enteredAt && Math.max(now - enteredAt, 0))
  storage.set(AUTH_DURATION, duration)
  clearAuthEntered()
  return duration
}

export const clearAuthEntered = (): void => storage.remove(AUTH_ENTERED_AT)

export type HomeLoadMetrics = ReturnType<typeof consumeHomePageLoadMetrics>

/** For the first screen of a run; whoever asks later gets zeros and has nothing to report. */
export function consumeHomePageLoadMetrics(now = Date.now()) {
  const startedAt = readNumber(STARTED_AT)
  const totalStartedAt = readNumber(COLD_STARTED_AT)
  const excludedAuthDuration = readNumber(AUTH_DURATION)
  for (const key of [STARTED_AT, COLD_STARTED_AT, AUTH_DURATION, AUTH_ENTERED_AT]) storage.remove(key)
  const since = (start: number) => start && Math.max(now - start, 0)
  const withoutAuth = (duration: number) => Math.max(duration - excludedAuthDuration, 0)
  const totalDuration = since(startedAt)
  const coldStartTotalDuration = since(totalStartedAt)
  return {
    startedAt,
    totalStartedAt,
    totalDuration,
    excludedAuthDuration,
    effectiveDuration: withoutAuth(totalDuration),
    coldStartTotalDuration,
    coldStartEffectiveDuration: withoutAuth(coldStartTotalDuration),
  }
}

export function trackStartupPerformance(name: string, duration: number, properties?: object): void {
  if (hasPrivacyConsent()) analytics.trackPerformance(name, Math.max(duration, 0), properties)
}

type CacheName = 'varnelGetUserProfile' | 'varnelListMoments'
type CacheKey = `${CacheName}_${string}`

/** Values that count as missing once their time is over. */
export const storageCache = {
  setCache(key: CacheKey, value: unknown, lifetime = 60 * 60 * 1000): void {
    storage.set(key, { value, expire: Date.now() + lifetime })
  },
  getCache<Value>(key: CacheKey): Value | undefined {
    const entry = storage.get(key) as { value: Value; expire: number } | ''
    if (!entry) return undefined
    if (Date.now() <= entry.expire) return entry.value
    storage.remove(key)
    return undefined
  },
}

const OWNER_PARAMETERS = ['user_id', 'userId', 'uid', 'owner_user_id']

export const apiCache = {
  generateCacheKey(name: CacheName, parameters: Record<string, unknown> = {}): CacheKey {
    const owner = OWNER_PARAMETERS.map((parameter) => parameters[parameter]).find(Boolean)
    const query = Object.keys(parameters)
      .sort()
      .map((parameter) => `${parameter}=${JSON.stringify(parameters[parameter])}`)
    return `${name}_${buildCacheScope(owner ? String(owner) : undefined)}_${query.join('&')}`
  },

  /** The kept answer while it lives, else the call's own, which is then kept. */
  async requestWithCache<Data>(
    name: CacheName,
    parameters: Record<string, unknown>,
    call: () => Promise<RequestResult<Data>>,
    { lifetime = 5 * 60 * 1000, forceRefresh = false } = {},
  ): Promise<RequestResult<Data>> {
    const key = apiCache.generateCacheKey(name, parameters)
    const kept = forceRefresh ? undefined : storageCache.getCache<Data>(key)
    if (kept) {
      log.info('cached answer for', name)
      return [undefined, kept]
    }
    const answer = await call()
    const [error, data] = answer
    if (!error && data) storageCache.setCache(key, data, lifetime)
    return answer
  },
}
