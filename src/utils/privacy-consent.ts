import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'

declare module '@/kit/bus' {
  interface BusEvents {
    'privacy-consent:granted': { source: string; grantedAt: number }
  }
}

const CONSENT_KEY = 'varnel:privacy:consent'
const log = logger('[Privacy]')

/** While false, no device data is read and no analytics, push or crash service starts. */
export const hasPrivacyConsent = (): boolean => String(storage.get(CONSENT_KEY)) === 'true'

export function grantPrivacyConsent(source = 'user_confirmed'): void {
  const grantedAt = Date.now()
  storage.set(CONSENT_KEY, 'true')
  storage.set('varnel:privacy:consent_at', String(grantedAt))
  storage.set('varnel:privacy:consent_source', source)
  bus.emit('privacy-consent:granted', { source, grantedAt })
}

/** Users who signed in before the dialog existed count as agreed. */
export function migratePrivacyConsentForLoggedInUser(hasToken: boolean): boolean {
  if (!hasToken || hasPrivacyConsent()) return false
  grantPrivacyConsent('legacy_logged_in_migration')
  return true
}

export const shouldRequirePrivacyConsent = (hasToken: boolean): boolean => !hasToken && !hasPrivacyConsent()

export const logBlockedActionBeforeConsent = (action: string): void =>
  log.warn('BLOCKED action before consent:', action)

export const reportConsentAction = (action: string): void => log.info('consent action:', action)
