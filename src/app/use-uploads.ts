import { useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { onAppShow } from '@/kit/app'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { useTosCredentialStore } from '@/store/modules/tos-credential'
import { useUserStore } from '@/store/modules/user'

/** Lets the first screen load before. */
const DELAY = 1200

/** After each return, catches up with the uploads, attaches those for the vault, and gets ready for the next one. */
export function useUploads(): void {
  const user = useUserStore()
  const uploads = useUploadTaskStore()
  const credentials = useTosCredentialStore()

  const { start } = useTimeoutFn(
    async () => {
      void credentials.warmupCredentials()
      const { useSafeBoxAttachmentDraftStore } = await import('@/store/modules/safe-box-attachment-draft')
      const { attachAll } = useSafeBoxAttachmentDraftStore()
      await uploads.syncTaskSnapshot()
      await attachAll()
    },
    DELAY,
    { immediate: false },
  )
  onAppShow(start)
  watch(() => user.token !== '', start)
}
