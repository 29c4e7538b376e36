import { useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { onAppShow } from '@/kit/app'
import { files } from '@/kit/files'
import { ALL_PICKED, PICKED } from '@/kit/media'
import { storage, type StorageKey } from '@/kit/storage'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { useSafeBoxAttachmentDraftStore } from '@/store/modules/safe-box-attachment-draft'
import { useSafeVaultStore } from '@/store/modules/safe-vault'
import { useTosCredentialStore } from '@/store/modules/tos-credential'
import { useUserStore } from '@/store/modules/user'

/** Lets the first screen load before. */
const DELAY = 1200

/**
 * Deletes copies of chosen files that no upload and no draft names: an earlier run ended while the user was choosing.
 */
async function removeUnusedPicks(): Promise<void> {
  const stored = storage.keys().map((key) => JSON.stringify(storage.get(key as StorageKey)))
  for (const { path } of await files.list(ALL_PICKED))
    if (!path.startsWith(PICKED) && !stored.some((value) => value.includes(path))) await files.remove(path)
}

/**
 * At the start and after each return: catches up with the uploads, attaches those for the vault, and gets ready for the
 * next one.
 */
export function useUploads(): void {
  const user = useUserStore()
  const uploads = useUploadTaskStore()
  const attachments = useSafeBoxAttachmentDraftStore()
  const credentials = useTosCredentialStore()
  const vault = useSafeVaultStore()

  // The session may have ended before this code had loaded.
  if (!user.token) uploads.forgetOwnerless()
  let isFirst = true

  const { start } = useTimeoutFn(async () => {
    void credentials.warmupCredentials()
    await uploads.syncTaskSnapshot()
    await attachments.attachAll()
    if (isFirst) await removeUnusedPicks()
    isFirst = false
  }, DELAY)
  onAppShow(start)
  watch(() => user.token !== '', start)
  watch(() => vault.safeBoxToken, credentials.warmupCredentials)
}
