import { beforeEach, expect, test } from 'vitest'
import { files } from '@/kit/files'
import { storage, type StorageKey } from '@/kit/storage'
import { cacheSize, clearCache } from './cache'

const KEPT = [
  'user',
  'varnel:settings:background_auth_enabled',
  'varnel:startup:restore_url',
  'varnel:inherit:mode',
  // Stored nowhere else.
  'emergency_contact_1',
  'nativeUploadEngineTasks',
  'safeBoxAttachmentDraft',
  'MOMENT_EDITOR_DRAFT_PRIVATE',
  'varnel:logout:sessions',
]
const CLEARED = [
  'varnel:privacy:consent',
  'varnel-user',
  'vault_intro_seen',
  'varnel:home_page:1',
  // Of an older version.
  'varnelGetUserProfile_1',
  'encryption',
]

beforeEach(() => storage.keys().forEach((key) => storage.remove(key as StorageKey)))

test('clearing the cache keeps the session and what is stored nowhere else', async () => {
  for (const key of [...KEPT, ...CLEARED]) storage.set(key as 'varnel-user', 'value')
  await files.write('_saved/story.jpg', new Blob(['x'.repeat(1024 ** 2)]))
  await files.write('_cache/poster.jpg', new Blob(['x'.repeat(1024 ** 2)]))
  await files.write('_doc/contract.pdf', new Blob(['a downloaded file']))
  expect(Math.floor((await cacheSize()) / 1024 ** 2)).toBe(2)

  await clearCache()
  expect(storage.keys()).toEqual(KEPT)
  expect((await cacheSize()) / 1024).toBeLessThan(2)
  expect(await files.exists('_doc/contract.pdf')).toBe(true)
})
