import { sha256Hex } from '@/kit/crypto'
import { setting } from '@/kit/settings'
import { storage } from '@/kit/storage'

/** What the app lock rests on: its switch, the chosen proof, and a hash of each user's six digits. */
export type StartupAuthMethod = 'biometric' | 'password'

const ENABLED_KEY = 'varnel:settings:background_auth_enabled'
const METHOD_KEY = 'varnel:settings:startup_auth_method'
const HASH_KEY = 'varnel:settings:startup_password_hash'
const PROVEN_KEY = 'varnel:settings:biometric_proven'

const ofUser = <K extends string>(key: K, userId?: string) => `${key}${userId ? `:${userId}` : ''}` as const

/** On unless it was switched off. */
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

export const getStartupPasswordHashKey = (userId?: string) => ofUser(HASH_KEY, userId)

/** The prefix is a setting that never changes, or no stored password would open any more. */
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
 * Once biometrics have opened the app for a user, a phone whose biometrics fail later must not let its holder
 * choose a password and walk in: he proves himself by SMS first.
 */
export const noteBiometricProof = (userId?: string): void => storage.set(ofUser(PROVEN_KEY, userId), 'true')
export const mustProveBeforeNewPassword = (userId?: string): boolean =>
  getStartupAuthMethod() === 'biometric' &&
  !hasStartupPassword(userId) &&
  storage.get(ofUser(PROVEN_KEY, userId)) !== ''
