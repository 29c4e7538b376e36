import { sha256Hex } from '@/kit/crypto'
import { setting } from '@/kit/settings'
import { storage } from '@/kit/storage'

/** Settings of the app lock: on or off, the method, and a hash of each user's six digits. */
export type StartupAuthMethod = 'biometric' | 'password'

const ENABLED_KEY = 'varnel:settings:background_auth_enabled'
const METHOD_KEY = 'varnel:settings:startup_auth_method'
const HASH_KEY = 'varnel:settings:startup_password_hash'
const BIOMETRIC_USED_KEY = 'varnel:settings:biometric_proven'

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

export const getStartupPasswordHashKey = (userId?: string) => userKey(HASH_KEY, userId)

/** The prefix must never change: stored passwords would stop working. */
export function hashStartupPassword(digits: string, userId?: string): Promise<string> {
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
 * After a first biometric unlock a new password needs an SMS code; otherwise a thief could make biometrics fail and
 * set one.
 */
export const noteBiometricProof = (userId?: string): void =>
  storage.set(userKey(BIOMETRIC_USED_KEY, userId), 'true')
export const mustProveBeforeNewPassword = (userId?: string): boolean =>
  getStartupAuthMethod() === 'biometric' &&
  !hasStartupPassword(userId) &&
  storage.get(userKey(BIOMETRIC_USED_KEY, userId)) !== ''
