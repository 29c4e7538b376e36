import { files } from '@/kit/files'
import { storage } from '@/kit/storage'
import { happenedWithin } from '@/utils/time-window'

/** A package that was downloaded in the background and isn't installed yet. */
export interface PendingUpdate {
  version: string
  filePath: string
  /** Failed installations. */
  retryCount: number
}

/** The last version that the user has refused, and when. */
export interface IgnoredVersion {
  version: string
  timestamp: number
}

const PENDING_KEY = 'varnel:update:pending'
const IGNORED_KEY = 'varnel:update:ignored'
const IGNORE_TIME = 24 * 60 * 60 * 1000

export const pendingUpdate = (): PendingUpdate | undefined => storage.get(PENDING_KEY) || undefined

export const setPendingUpdate = (pending: PendingUpdate): void => storage.set(PENDING_KEY, pending)
export const forgetPendingUpdate = (): void => storage.remove(PENDING_KEY)

export async function dropPendingUpdate({ filePath }: PendingUpdate): Promise<void> {
  forgetPendingUpdate()
  await files.remove(filePath)
}

export const ignoreVersion = (version: string): void =>
  storage.set(IGNORED_KEY, { version, timestamp: Date.now() })

export function isIgnored(version: string): boolean {
  const ignored = storage.get(IGNORED_KEY)
  return ignored !== '' && ignored.version === version && happenedWithin(IGNORE_TIME, ignored.timestamp)
}
