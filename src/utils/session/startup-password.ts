import { sha256Hex } from '@/kit/crypto'
import { setting } from '@/kit/settings'
import { storage } from '@/kit/storage'

/** Settings of the app lock: on or off, the method, and a hash of each user's six digits. */
export type StartupAuthMethod = 'biometric' | 'password'

const ENABLED_KEY = 'varnel:settings:background_auth_enabled'
const METHOD_KEY = 'varnel:settings:startup_auth_method'
const HASH_KEY = 'varnel:settings:startup_password_hash'
const UNLOCKED_KEY = 'varnel:settings:biometric_proven'

const userKey = <K extends string>(key: K, userId?: string) => `${key}${userId ? `:${userId}` : ''}` as const

/** On by default. */
export const isBackgroundAuthEnabled = (): boolean =>
  ['', 'true'].includes(String(storage.get(ENABLED_KEY) ?? ''))

export function setBackgroundAuthEnabled(isEnabled: boolean): void {
  storage.set(ENABLED_KEY, String(isEnabled))
}

export function getStartupAuthMethod(): StartupAuthMethod {
  return storage.get(METHOD_KEY) === 'password' ? 'password' : 'biometric'
}

export function setStartupAuthMethod(method: StartupAuthMethod): void {
  storage.set(METHOD_KEY, method)
}

const getStartupPasswordHashKey = (userId?: string) => userKey(HASH_KEY, userId)

/** The prefix must never change: stored passwords would stop working. */
function hashStartupPassword(digits: string, userId?: string): Promise<string> {
  return sha256Hex(`${setting('STARTUP_PASSWORD_PREFIX')}:${userId || 'anonymous'}:${digits}`)
}

function storedHash(userId?: string): string {
  const hash = storage.get(getStartupPasswordHashKey(userId))
  return typeof hash === 'string' ? hash : ''
}

export const hasStartupPassword = (userId?: string): boolean => storedHash(userId) !== ''

export async function setStartupPassword(digits: string, userId?: string): Promise<void> {
  storage.set(getStartupPasswordHashKey(userId), await hashStartupPassword(digits, userId))
}

export async function verifyStartupPassword(digits: string, userId?: string): Promise<boolean> {
  const stored = storedHash(userId)
  return stored !== '' && stored === (await hashStartupPassword(digits, userId))
}

/**
 * After a user's first unlock the lock never offers to set a password: a new one needs an SMS code. Otherwise a thief
 * could make biometrics fail and set one.
 */
export const noteUnlock = (userId?: string): void => storage.set(userKey(UNLOCKED_KEY, userId), 'true')
export const mustProveBeforeNewPassword = (userId?: string): boolean =>
  !hasStartupPassword(userId) && storage.get(userKey(UNLOCKED_KEY, userId)) !== ''
