import { storage } from '@/kit/storage'
import { happenedWithin } from '@/utils/time-window'
import type { PageUrl } from './pages'

/**
 * Start-up state that survives a restart: since when a session is being routed, and the page to reopen after the
 * system settings.
 */
const ROUTING_AT_KEY = 'varnel:startup:routing_at'
const RESTORE_URL_KEY = 'varnel:startup:restore_url'
const RESTORE_AT_KEY = 'varnel:startup:restore_at'
const RESTORE_TIME = 180_000

export const markRouting = (): void => storage.set(ROUTING_AT_KEY, String(Date.now()))
export const clearRouting = (): void => storage.remove(ROUTING_AT_KEY)
/** 0 if no routing runs. */
export const routingSince = (): number => Number(storage.get(ROUTING_AT_KEY))

/** Phones may end the app while the user is in the system settings. */
export function saveRoute(url: PageUrl): void {
  storage.set(RESTORE_URL_KEY, url)
  storage.set(RESTORE_AT_KEY, String(Date.now()))
}

export function savedRoute(): PageUrl | '' {
  const isFresh = happenedWithin(RESTORE_TIME, Number(storage.get(RESTORE_AT_KEY)))
  return isFresh ? (String(storage.get(RESTORE_URL_KEY)) as PageUrl | '') : ''
}

export function forgetSavedRoute(): void {
  storage.remove(RESTORE_URL_KEY)
  storage.remove(RESTORE_AT_KEY)
}
