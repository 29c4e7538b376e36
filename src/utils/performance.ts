/*
 * Measures durations with timestamps kept in the storage, and caches answers there for a limited
 * time. The home load runs from `startHomeLoadMarks` to `consumeHomePageLoadMetrics`; in between,
 * `markAuthEntered` and `closeAuthInterval` add up the time spent unlocking, which is then
 * subtracted. `apiCache` builds its keys from the call and its parameters and leaves storing and
 * expiry to `storageCache`.
 */
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'
import { analytics } from './analytics'
import { buildCacheScope } from './cache-scope'
import { hasPrivacyConsent } from './privacy-consent'
import type { RequestResult } from './request'
import { happenedWithin } from './time-window'

const log = logger('[Performance]')
/**
 * A missing or unreadable value becomes 0, so 0 means "not set" for all marks below.
 */
const readNumber = (key: `performance_${string}`): number => Number(storage.get(key)) || 0

const markKey = (id: string) => `performance_${id}` as const
const latestKey = (name: string) => `performance_last_${name}` as const

/** Measures time between two places in the code. A mark ends by its name or by the id that `start` returned. */
export const performanceMarks = {
  start(name: string): string {
    const startedAt = Date.now()
    const id = `${name}_${startedAt}`
    storage.set(markKey(id), startedAt)
    // A second start under the same name moves this pointer, so the earlier mark can then be ended
    // only by its id.
    storage.set(latestKey(name), id)
    return id
  },

  /** Returns the duration in ms; 0 if the mark was never started. */
  end(nameOrId: string): number {
    // An id has a mark of its own, a name only a pointer. After `start('login')` at 1000,
    // `end('login')` finds no mark for 'login' and follows the pointer to 'login_1000'.
    const id = readNumber(markKey(nameOrId)) ? nameOrId : String(storage.get(latestKey(nameOrId)))
    const startedAt = readNumber(markKey(id))
    storage.remove(markKey(id))
    storage.remove(latestKey(nameOrId))
    return startedAt && Date.now() - startedAt
  },
}

/** Time from the start to the first usable screen, without the time for unlocking. */
const STARTED_AT_KEY = 'performance_home_page_load_started_at'
const COLD_STARTED_AT_KEY = 'performance_first_screen_total_started_at'
const AUTH_DURATION_KEY = 'performance_home_page_load_auth_duration'
const AUTH_ENTERED_AT_KEY = 'performance_home_page_load_auth_entered_at'

export function startHomeLoadMarks(now = Date.now(), coldStartedAt = 0): void {
  storage.set(STARTED_AT_KEY, now)
  // Overwrites any cold start time set before, so `setColdStartTime` has to come after this. 0
  // stands for an unknown time and is reported as a duration of 0.
  storage.set(COLD_STARTED_AT_KEY, Math.max(coldStartedAt, 0))
  storage.set(AUTH_DURATION_KEY, 0)
  storage.remove(AUTH_ENTERED_AT_KEY)
}

export function ensureHomeLoadStarted(now = Date.now()): void {
  if (!readNumber(STARTED_AT_KEY)) startHomeLoadMarks(now)
}

/** When the phone started the app, before any script ran. */
export function setColdStartTime(startedAt: number): void {
  if (startedAt > 0) storage.set(COLD_STARTED_AT_KEY, startedAt)
}

export function markAuthEntered(now = Date.now()): void {
  // Must come before the entry time is stored, because starting the marks removes that time and
  // sets the sum to 0.
  ensureHomeLoadStarted(now)
  // A repeated call during one unlocking keeps the first entry time, so the interval isn't
  // shortened.
  if (!readNumber(AUTH_ENTERED_AT_KEY)) storage.set(AUTH_ENTERED_AT_KEY, now)
}

/** Returns how long unlocking has taken so far. */
export function closeAuthInterval(now = Date.now()): number {
  const enteredAt = readNumber(AUTH_ENTERED_AT_KEY)
  // Adds to earlier unlockings: with 300 ms stored, entered at 1000 and closed at 1500, the sum is
  // 800. Without an open interval it stays as it is, and a clock set back adds 0.
  const duration = readNumber(AUTH_DURATION_KEY) + (enteredAt && Math.max(now - enteredAt, 0))
  storage.set(AUTH_DURATION_KEY, duration)
  clearAuthEntered()
  return duration
}

/**
 * Drops an open interval without counting it; the sum of the closed ones remains.
 */
export const clearAuthEntered = (): void => storage.remove(AUTH_ENTERED_AT_KEY)

export type HomeLoadMetrics = ReturnType<typeof consumeHomePageLoadMetrics>

/** For the first screen of a run. Later calls return zeros: nothing to report. */
export function consumeHomePageLoadMetrics(now = Date.now()) {
  const startedAt = readNumber(STARTED_AT_KEY)
  const totalStartedAt = readNumber(COLD_STARTED_AT_KEY)
  // Holds closed intervals only. One that is still open is lost here, so `closeAuthInterval` has
  // to run first.
  const excludedAuthDuration = readNumber(AUTH_DURATION_KEY)
  for (const key of [STARTED_AT_KEY, COLD_STARTED_AT_KEY, AUTH_DURATION_KEY, AUTH_ENTERED_AT_KEY])
    storage.remove(key)
  // Started at 1000, cold start at 400, 500 ms of unlocking, now 3000: the totals are 2000 and
  // 2600, the effective durations 1500 and 2100. A start of 0 stays 0.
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
  // Without consent the measurement is dropped, not kept for later.
  if (hasPrivacyConsent()) analytics.trackPerformance(name, Math.max(duration, 0), properties)
}

type CacheName = 'varnelGetUserProfile' | 'varnelListMoments'
type CacheKey = `${CacheName}_${string}`

/** A cache in the storage. Expired values count as missing. */
export const storageCache = {
  setCache(key: CacheKey, value: unknown, lifetime = 60 * 60 * 1000): void {
    const storedAt = Date.now()
    storage.set(key, { value, expire: storedAt + lifetime, storedAt })
  },
  getCache<Value>(key: CacheKey): Value | undefined {
    const entry = storage.get(key)
    if (!entry) return undefined
    const { value, expire, storedAt = 0 } = entry
    // The lifetime is worked out again from both times. An entry without `storedAt` counts from 0,
    // so its window is `expire` long and ends at the same moment.
    if (happenedWithin(expire - storedAt, storedAt)) return value as Value
    storage.remove(key)
    return undefined
  },
}

const USER_ID_PARAMETERS = ['user_id', 'userId', 'uid', 'owner_user_id']

export const apiCache = {
  generateCacheKey(name: CacheName, parameters: Record<string, unknown> = {}): CacheKey {
    // The first of these parameters with a value names the owner, who becomes part of the cache
    // scope.
    const owner = USER_ID_PARAMETERS.map((parameter) => parameters[parameter]).find(Boolean)
    // Sorting makes the key independent of the order in which a caller lists the parameters: `{
    // page: 2, limit: 20 }` ends in 'limit=20&page=2' either way.
    const query = Object.keys(parameters)
      .sort()
      .map((parameter) => `${parameter}=${JSON.stringify(parameters[parameter])}`)
    return `${name}_${buildCacheScope(owner ? String(owner) : undefined)}_${query.join('&')}`
  },

  /** Returns the cached answer, or makes the call and caches its answer. */
  async requestWithCache<Data>(
    name: CacheName,
    parameters: Record<string, unknown>,
    call: () => Promise<RequestResult<Data>>,
    { lifetime = 5 * 60 * 1000, forceRefresh = false } = {},
  ): Promise<RequestResult<Data>> {
    const key = apiCache.generateCacheKey(name, parameters)
    // A forced refresh skips only the reading; its answer still replaces the cached one.
    const cached = forceRefresh ? undefined : storageCache.getCache<Data>(key)
    if (cached) {
      log.info('cached answer for', name)
      return [undefined, cached]
    }
    const answer = await call()
    const [error, data] = answer
    // Errors and empty answers aren't stored, so the next call asks the service again.
    if (!error && data) storageCache.setCache(key, data, lifetime)
    return answer
  },
}
