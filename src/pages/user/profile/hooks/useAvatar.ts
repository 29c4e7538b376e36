import { until } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { usePictureSelector } from '@/hooks/upload/picture-selector'
import { useTosUploader } from '@/hooks/upload/useTosUploader'
import { useThisPage } from '@/hooks/useThisPage'
import { toastHelper } from '@/utils/toast'
import type { UploadMediaItem } from '@/utils/upload-media-item'
import { isRunning } from '@/utils/upload-task'

const SIDE = 400
const TIMEOUT = 60_000

/** Lets the user choose and crop a picture of himself, and uploads it. Others see it only after a save. */
export function useAvatar() {
  const { isOpen, waitFor } = useThisPage()
  const { openCroppedPhoto } = usePictureSelector()
  const items = shallowRef<UploadMediaItem[]>([])
  const uploader = useTosUploader(items, { autoUpload: false })
  /** The address of the new picture; '' while there is none. */
  const avatar = ref('')
  const isUploading = ref(false)

  async function pickAvatar(source: 'camera' | 'album'): Promise<void> {
    if (isUploading.value) return
    const [chosen] = await openCroppedPhoto(source, { width: SIDE, height: SIDE })
    if (!chosen || !isOpen()) return
    isUploading.value = true
    const address = await waitFor('上传中...', upload(chosen), false)
    isUploading.value = false
    if (!isOpen()) return
    avatar.value = address || avatar.value
    toastHelper.showToast(address ? { title: '头像上传成功', icon: 'success' } : { title: '头像上传失败' })
  }

  async function upload(picture: UploadMediaItem) {
    const { id } = picture
    await dispose()
    items.value = [picture]
    const state = computed(() => uploader.getUploadStatus(id))
    void uploader.uploadItems(items.value)
    await until(state).toMatch((now) => now !== 'pending' && !isRunning(now), { timeout: TIMEOUT })
    const address = uploader.getRemoteUrl(id)
    await dispose()
    return address
  }

  const dispose = () =>
    uploader.disposeUploadTasks(
      items.value.map(({ id }) => id),
      { cleanupSource: true },
    )
  onScopeDispose(() => void dispose())

  return { avatar, isUploading, pickAvatar }
}
