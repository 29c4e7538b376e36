import { runAndLog } from '@/kit/errors'
import { logger } from '@/kit/log'
import { storage, type StorageKey } from '@/kit/storage'
import { clearRouting, forgetSavedRoute, routingSince } from './navigation/start-route'
import { happenedWithin } from './time-window'

/** Values that must survive a logout and the restart after it. */
type TextKey =
  | 'user'
  | 'varnel-user'
  | 'varnel:logout:message'
  | 'varnel:logout:restart_guard_at'
  | 'varnel:logout:unfinished'
const RESTART_GUARD_KEY = 'varnel:logout:restart_guard_at'
const MESSAGE_KEY = 'varnel:logout:message'
const UNFINISHED_KEY = 'varnel:logout:unfinished'
const GUARD_TIME = 30_000
const log = logger('[LogoutState]')

const emptySessionRecord = JSON.stringify({
  token: '',
  refreshToken: '',
  userInfo: null,
  expiresAt: 0,
})

/** An error with one key is only logged, so that the logout continues. */
const read = (key: StorageKey) => runAndLog(() => storage.get(key), log.error, key)
const write = (key: TextKey, value: string) => runAndLog(() => storage.set(key, value), log.error, key)
const remove = (key: StorageKey) => runAndLog(() => storage.remove(key), log.error, key)

export const markLogoutRestartGuard = (): void => void write(RESTART_GUARD_KEY, String(Date.now()))
export const clearLogoutRestartGuard = (): void => void remove(RESTART_GUARD_KEY)

/** True while the app restarts after a logout: a stored session is ignored then. */
export function isLogoutRestartGuardActive(): boolean {
  const markedAt = Number(read(RESTART_GUARD_KEY)) || 0
  if (!markedAt) return false
  const isActive = happenedWithin(GUARD_TIME, markedAt)
  if (!isActive) clearLogoutRestartGuard()
  return isActive
}

export interface StoredSession {
  token?: string
  userInfo?: { id?: string } | null
}

/** For code that can't use the user store. */
export function readStoredSession(key: 'user' | 'varnel-user' = 'user'): StoredSession | undefined {
  const parse = () => {
    const stored = storage.get(key)
    return typeof stored === 'string' ? (JSON.parse(stored || 'null') as StoredSession | null) : stored
  }
  // The parser's own message would contain the session.
  const note = (error: unknown) => log.warn('a stored session cannot be read:', key, (error as Error).name)
  return runAndLog(parse, note) ?? undefined
}

/** The user has signed out, but the service hasn't answered yet. If the app ends now, the next start signs out. */
export const markLogoutUnfinished = (): void => void write(UNFINISHED_KEY, 'true')
export const isLogoutUnfinished = (): boolean => read(UNFINISHED_KEY) === 'true'

export function clearStoredSession(): void {
  remove(UNFINISHED_KEY)
  runAndLog(clearRouting, log.error, 'routing')
  runAndLog(forgetSavedRoute, log.error, 'saved route')
  write('user', emptySessionRecord)
  write('varnel-user', emptySessionRecord)
}

export function storeLogoutMessage(message: string): void {
  if (message) write(MESSAGE_KEY, message)
}

export function readLogoutMessage(): string {
  const message = read(MESSAGE_KEY)
  return typeof message === 'string' ? message : ''
}
export const forgetLogoutMessage = (): void => void remove(MESSAGE_KEY)

let hasLaunchPage = false

/** True while the launch page is open or opening, unless a session is being routed past it. */
export const isLaunchPageActive = (): boolean =>
  hasLaunchPage && !runAndLog(routingSince, log.error, 'routing')
export const markLaunchPageActive = (): void => void (hasLaunchPage = true)
export const clearLaunchPageActive = (): void => void (hasLaunchPage = false)
