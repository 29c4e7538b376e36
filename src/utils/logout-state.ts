import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'

/** The few facts that must outlive a logout and the restart that follows it. */
const RESTART_GUARD_AT = 'varnel:logout:restart_guard_at'
const MESSAGE = 'varnel:logout:message'
const ROUTING_AT = 'varnel:startup:routing_at'
const START_KEYS = [
  ROUTING_AT,
  'varnel:startup:restore_url',
  'varnel:startup:restore_at',
  'varnel:launch:toast',
]
const GUARD_LIFE = 30_000
const log = logger('[LogoutState]')

export const emptySessionRecord = JSON.stringify({
  token: '',
  refreshToken: '',
  userInfo: null,
  expiresAt: 0,
})

/** A key that fails is logged, and the logout goes on with the next one. */
function attempt<T>(key: string, run: () => T): T | undefined {
  try {
    return run()
  } catch (error) {
    log.error(key, error)
    return undefined
  }
}
const write = (key: string, value: string) => attempt(key, () => storage.set(key, value))
const remove = (key: string) => attempt(key, () => storage.remove(key))

export const markLogoutRestartGuard = (): void => void write(RESTART_GUARD_AT, String(Date.now()))
export const clearLogoutRestartGuard = (): void => void remove(RESTART_GUARD_AT)

/** True while the app restarts after a logout: whatever session is stored then counts for nothing. */
export function isLogoutRestartGuardActive(): boolean {
  const markedAt = Number(attempt(RESTART_GUARD_AT, () => storage.get(RESTART_GUARD_AT))) || 0
  if (!markedAt) return false
  const isActive = Date.now() - markedAt < GUARD_LIFE
  if (!isActive) clearLogoutRestartGuard()
  return isActive
}

export function clearStoredSession(): void {
  START_KEYS.forEach(remove)
  write('user', emptySessionRecord)
  write('varnel-user', emptySessionRecord)
}

export function storeLogoutMessage(message: string): void {
  if (message) write(MESSAGE, message)
}

/** Why the last session ended, told once. */
export function consumeLogoutMessage(): string {
  const message = attempt(MESSAGE, () => storage.get(MESSAGE))
  remove(MESSAGE)
  return typeof message === 'string' ? message : ''
}

let hasLaunchPage = false

/** Whether the launch page is there to stay, or about to come. The App may be leading a session past it already. */
export const isLaunchPageActive = (): boolean =>
  hasLaunchPage && !attempt(ROUTING_AT, () => storage.get(ROUTING_AT))
export const markLaunchPageActive = (): void => void (hasLaunchPage = true)
export const clearLaunchPageActive = (): void => void (hasLaunchPage = false)
