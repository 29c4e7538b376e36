import { attempt } from '@/kit/errors'
import { logger } from '@/kit/log'
import { storage, type StorageKey } from '@/kit/storage'
import { clearRouting, forgetSavedRoute, routingSince } from './navigation/start-route'
import { happenedWithin } from './time-window'

/** The few facts that must outlive a logout and the restart that follows it. */
type TextKey = 'user' | 'varnel-user' | 'varnel:logout:message' | 'varnel:logout:restart_guard_at'
const RESTART_GUARD_AT = 'varnel:logout:restart_guard_at'
const MESSAGE = 'varnel:logout:message'
const GUARD_LIFE = 30_000
const log = logger('[LogoutState]')

export const emptySessionRecord = JSON.stringify({
  token: '',
  refreshToken: '',
  userInfo: null,
  expiresAt: 0,
})

/** A key that fails is logged, and the logout goes on with the next one. */
const noting = (key: string) => (error: unknown) => log.error(key, error)
const read = (key: StorageKey) => attempt(() => storage.get(key), noting(key))
const write = (key: TextKey, value: string) => attempt(() => storage.set(key, value), noting(key))
const remove = (key: StorageKey) => attempt(() => storage.remove(key), noting(key))

export const markLogoutRestartGuard = (): void => void write(RESTART_GUARD_AT, String(Date.now()))
export const clearLogoutRestartGuard = (): void => void remove(RESTART_GUARD_AT)

/** True while the app restarts after a logout: whatever session is stored then counts for nothing. */
export function isLogoutRestartGuardActive(): boolean {
  const markedAt = Number(read(RESTART_GUARD_AT)) || 0
  if (!markedAt) return false
  const isActive = happenedWithin(GUARD_LIFE, markedAt)
  if (!isActive) clearLogoutRestartGuard()
  return isActive
}

export interface StoredSession {
  token?: string
  userInfo?: { id?: string } | null
}

/** For those who ask before the store "user" is there, or below it. */
export function readStoredSession(key: 'user' | 'varnel-user' = 'user'): StoredSession | undefined {
  const parse = () => {
    const stored = storage.get(key)
    return typeof stored === 'string' ? (JSON.parse(stored || 'null') as StoredSession | null) : stored
  }
  // The parser's own words would quote the session.
  const note = (error: unknown) => log.warn('a stored session cannot be read:', key, (error as Error).name)
  return attempt(parse, note) ?? undefined
}

export function clearStoredSession(): void {
  attempt(clearRouting, noting('routing'))
  attempt(forgetSavedRoute, noting('saved route'))
  remove('varnel:launch:toast')
  write('user', emptySessionRecord)
  write('varnel-user', emptySessionRecord)
}

export function storeLogoutMessage(message: string): void {
  if (message) write(MESSAGE, message)
}

/** Why the last session ended, told once. */
export function consumeLogoutMessage(): string {
  const message = read(MESSAGE)
  remove(MESSAGE)
  return typeof message === 'string' ? message : ''
}

let hasLaunchPage = false

/** Whether the launch page is there to stay, or about to come. The App may be leading a session past it already. */
export const isLaunchPageActive = (): boolean => hasLaunchPage && !attempt(routingSince, noting('routing'))
export const markLaunchPageActive = (): void => void (hasLaunchPage = true)
export const clearLaunchPageActive = (): void => void (hasLaunchPage = false)
