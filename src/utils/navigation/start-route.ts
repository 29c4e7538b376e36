import { storage } from '@/kit/storage'
import { happenedWithin } from '@/utils/time-window'
import type { PageUrl } from './pages'

/**
 * What the App, the launch page and the lock tell each other about a start, also over a restart: since when a stored
 * session is being led past the launch page, and the page from which the app had sent the person to the system's
 * settings.
 */
const ROUTING_AT = 'varnel:startup:routing_at'
const RESTORE_URL = 'varnel:startup:restore_url'
const RESTORE_AT = 'varnel:startup:restore_at'
const RESTORE_LIFE = 180_000

export const markRouting = (): void => storage.set(ROUTING_AT, String(Date.now()))
export const clearRouting = (): void => storage.remove(ROUTING_AT)
/** 0 while nobody is being led. */
export const routingSince = (): number => Number(storage.get(ROUTING_AT))

export function savedRoute(): PageUrl | '' {
  const isFresh = happenedWithin(RESTORE_LIFE, Number(storage.get(RESTORE_AT)))
  return isFresh ? (String(storage.get(RESTORE_URL)) as PageUrl | '') : ''
}

export function forgetSavedRoute(): void {
  storage.remove(RESTORE_URL)
  storage.remove(RESTORE_AT)
}
