import { bus } from '@/kit/bus'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'

declare module '@/kit/bus' {
  interface BusEvents {
    'privacy-consent:granted': { source: string; grantedAt: number }
  }
}

const CONSENT = 'varnel:privacy:consent'
const log = logger('[Privacy]')

/** Until then no identifier, no system information and no analytics, push or crash service is touched. */
export const hasPrivacyConsent = (): boolean => String(storage.get(CONSENT)) === 'true'

export function grantPrivacyConsent(source = 'user_confirmed'): void {
  const grantedAt = Date.now()
  storage.set(CONSENT, 'true')
  storage.set('varnel:privacy:consent_at', String(grantedAt))
  storage.set('varnel:privacy:consent_source', source)
  bus.emit('privacy-consent:granted', { source, grantedAt })
}

/** Whoever signed in before the consent dialog existed is not asked again. */
export function migratePrivacyConsentForLoggedInUser(hasToken: boolean): boolean {
  if (!hasToken || hasPrivacyConsent()) return false
  grantPrivacyConsent('legacy_logged_in_migration')
  return true
}

export const shouldRequirePrivacyConsent = (hasToken: boolean): boolean => !hasToken && !hasPrivacyConsent()

export const logBlockedActionBeforeConsent = (action: string): void =>
  log.warn('BLOCKED action before consent:', action)

export const reportConsentAction = (action: string): void => log.info('consent action:', action)
