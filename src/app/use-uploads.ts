import { useTimeoutFn } from '@vueuse/core'
import { watch } from 'vue'
import { onAppShow } from '@/kit/app'
import { useUploadTaskStore } from '@/store/modules/native-upload-engine-store'
import { useTosCredentialStore } from '@/store/modules/tos-credential'
import { useUserStore } from '@/store/modules/user'

/** Lets the first screen load before. */
const DELAY = 1200

/** After each return, catches up with the uploads and gets ready for the next one. */
export function useUploads(): void {
  const user = useUserStore()
  const uploads = useUploadTaskStore()
  const credentials = useTosCredentialStore()

  const { start } = useTimeoutFn(
    () => {
      void uploads.syncTaskSnapshot()
      void credentials.warmupCredentials()
    },
    DELAY,
    { immediate: false },
  )
  onAppShow(start)
  watch(() => user.token !== '', start)
}
