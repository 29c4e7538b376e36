import { until } from '@vueuse/core'
import { computed, onScopeDispose, type Ref, ref, shallowRef } from 'vue'
import type MediaPicker from '@/components/MediaPicker/index.vue'
import { dropPicked } from '@/hooks/upload/dropPicked'
import { usePictureSelector } from '@/hooks/upload/picture-selector'
import { useTosUploader } from '@/hooks/upload/useTosUploader'
import { useThisPage } from '@/hooks/useThisPage'
import { toastHelper } from '@/utils/toast'
import type { UploadMediaItem } from '@/utils/upload-media-item'
import { isRunning } from '@/utils/upload-task'

export const AVATAR_SIZE = { width: 400, height: 400 }
const TIMEOUT = 60_000

/**
 * Lets the user choose and crop a picture of himself, and uploads it. Others see it only after a save. `picker` serves
 * where the phone has no chooser that crops.
 */
export function useAvatar(picker: Readonly<Ref<InstanceType<typeof MediaPicker> | null>>) {
  const { isOpen, waitFor } = useThisPage()
  const { openCroppedPhoto } = usePictureSelector()
  const items = shallowRef<UploadMediaItem[]>([])
  const uploader = useTosUploader(items, { autoUpload: false })
  /** The address of the new picture; '' while there is none. */
  const avatar = ref('')
  const isUploading = ref(false)

  async function pickAvatar(source: 'camera' | 'album'): Promise<void> {
    if (isUploading.value) return
    const [chosen] = (await openCroppedPhoto(source, AVATAR_SIZE)) ?? (await pickWithPicker(source))
    if (!chosen) return
    if (!isOpen()) return dropPicked([chosen])
    isUploading.value = true
    const address = await waitFor('上传中...', upload(chosen), false)
    isUploading.value = false
    if (!isOpen()) return
    avatar.value = address || avatar.value
    toastHelper.showToast(address ? { title: '头像上传成功', icon: 'success' } : { title: '头像上传失败' })
  }

  async function pickWithPicker(source: 'camera' | 'album') {
    const chosen = await picker.value?.pickMedia({ sourceType: [source] })
    // Makes room for the next one.
    picker.value?.removeMedia(0)
    return chosen ?? []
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
