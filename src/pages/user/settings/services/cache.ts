import { files } from '@/kit/files'
import { storage } from '@/kit/storage'

/** The session, what the user has begun or typed, and what still has to be told to the service or the calendar. */
const KEPT_KEYS = [
  ...['user', 'nativeUploadEngineTasks', 'safeBoxAttachmentDraft', 'keyday_alarms'],
  ...['varnel:logout:sessions', 'varnel:account:closing'],
]
const KEPT_PREFIXES = [
  ...['varnel:settings:', 'varnel:startup:', 'varnel:inherit:', 'emergency_contact_', 'MOMENT_EDITOR_DRAFT_'],
]

const isKept = (key: string) =>
  KEPT_KEYS.includes(key) || KEPT_PREFIXES.some((prefix) => key.startsWith(prefix))

/** In bytes. A part that can't be measured counts as 0. */
export async function cacheSize(): Promise<number> {
  const savedFiles = async () => (await files.savedFiles()).reduce((sum, { size }) => sum + size, 0)
  const parts = [async () => storage.size() * 1024, savedFiles, files.cacheSize]
  const sizes = await Promise.all(parts.map((measure) => measure().catch(() => 0)))
  return sizes.reduce((sum, size) => sum + size, 0)
}

export async function clearCache(): Promise<void> {
  for (const key of storage.keys()) if (!isKept(key)) storage.remove(key as never)
  const removeSavedFiles = async () => {
    const saved = await files.savedFiles()
    await Promise.allSettled(saved.map(({ path }) => files.removeSavedFile(path)))
  }
  await Promise.all([removeSavedFiles(), files.clearCache()])
}
