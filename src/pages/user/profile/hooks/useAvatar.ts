import { until } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { guardedPick } from '@/hooks/upload/guarded-pick'
import { useTosUploader } from '@/hooks/upload/useTosUploader'
import { useThisPage } from '@/hooks/useThisPage'
import { randomBytes } from '@/kit/crypto'
import { chooseMedia } from '@/kit/media'
import { toastHelper } from '@/utils/toast'
import type { UploadMediaItem } from '@/utils/upload-media-item'
import { isRunning } from '@/utils/upload-task'

const SIDE = 400
const TIMEOUT = 60_000
const PERMISSIONS = {
  camera: ['camera', '相机权限', '需要相机权限才能拍照'],
  album: ['photoLibrary', '相册权限', '需要相册权限才能选择图片'],
} as const

/** Lets the user choose and crop a picture of himself, and uploads it. Others see it only after a save. */
export function useAvatar() {
  const { isOpen, waitFor } = useThisPage()
  const items = shallowRef<UploadMediaItem[]>([])
  const uploader = useTosUploader(items, { autoUpload: false })
  /** The address of the new picture; '' while there is none. */
  const avatar = ref('')
  const isUploading = ref(false)

  async function pickAvatar(source: keyof typeof PERMISSIONS): Promise<void> {
    if (isUploading.value) return
    const crop = { width: SIDE, height: SIDE }
    const choose = () => chooseMedia({ kinds: ['image'], source, count: 1, crop }).catch(() => [])
    const [chosen] = (await guardedPick([[...PERMISSIONS[source]]], choose)) ?? []
    if (!chosen || !isOpen()) return
    isUploading.value = true
    const address = await waitFor('上传中...', upload(chosen.path, chosen), false)
    isUploading.value = false
    if (!isOpen()) return
    avatar.value = address || avatar.value
    toastHelper.showToast(address ? { title: '头像上传成功', icon: 'success' } : { title: '头像上传失败' })
  }

  async function upload(url: string, about: Pick<UploadMediaItem, 'name' | 'size' | 'mimeType'>) {
    await dispose()
    const id = `avatar_${randomBytes(8).join('')}`
    const { name, size, mimeType } = about
    items.value = [{ id, type: 'image', url, name, size, mimeType }]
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
