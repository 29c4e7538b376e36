import { computed, onScopeDispose } from 'vue'
import { dropPicked } from '@/hooks/upload/dropPicked'
import { pickUploadTasks } from '@/hooks/upload/pickUploadTasks'
import { usePictureSelector } from '@/hooks/upload/picture-selector'
import { useTosUploader } from '@/hooks/upload/useTosUploader'
import { beginRemoval } from '@/kit/double-tap'
import { toastHelper } from '@/utils/toast'
import type { UploadMediaItem } from '@/utils/upload-media-item'
import { isRunning } from '@/utils/upload-task'
import { type KeyDayForm, MAX_IMAGES } from './useKeyDayV3Form'

/** The images of a key day, each with its own upload. */
export function useKeyDayImages({ form }: KeyDayForm) {
  const uploader = useTosUploader(() => form.images)
  const { getRemoteUrl, getUploadStatus, uploadItems, disposeUploadTasks } = uploader
  const { openCameraForImage, openMultiplePhoto } = usePictureSelector()
  const room = computed(() => MAX_IMAGES - form.images.length)

  async function pick(sourceType: 'camera' | 'album'): Promise<UploadMediaItem[]> {
    const maxCount = sourceType === 'camera' ? 1 : room.value
    const request = { scene: 'keyday', mediaTypes: ['image' as const], sourceType, maxCount, isKms: false }
    const picked = await pickUploadTasks(request)
    return picked ?? (sourceType === 'camera' ? openCameraForImage() : openMultiplePhoto(maxCount))
  }

  async function addImages(sourceType: 'camera' | 'album'): Promise<void> {
    const picked = await pick(sourceType)
    const images = picked.filter(({ type }) => type === 'image').slice(0, room.value)
    if (picked.some(({ type }) => type !== 'image'))
      toastHelper.showToast({ title: '关键日子仅支持上传图片' })
    form.images = [...form.images, ...images]
    for (const { id } of images) ownIds.add(id)
    dropPicked(picked.filter((item) => !images.includes(item)))
  }

  /** Chosen on this page, also if the recognition has put the stored ones in their place. */
  const ownIds = new Set<string>()

  function removeImage(image: UploadMediaItem): void {
    if (!beginRemoval()) return
    form.images = form.images.filter(({ id }) => id !== image.id)
    dropPicked([image])
  }

  const retryImage = (image: UploadMediaItem) => void uploadItems([image])

  /** What a tile shows of its upload. */
  function stateOf({ id }: UploadMediaItem) {
    const status = getUploadStatus(id)
    if (status === 'success') return { state: 'done' } as const
    if (status === 'error' || status === 'cancelled') return { state: 'failed', label: '失败' } as const
    const label = { uploading: '上传中', waiting: '等待上传' }[status as string] ?? '处理中'
    return { state: 'waiting', label } as const
  }

  /** Their addresses in order, or undefined after telling the user which are missing. */
  function storedImages(): string[] | undefined {
    const urls = form.images.map(({ id }) => getRemoteUrl(id))
    if (urls.every(Boolean)) return urls
    const isUploading = form.images.some(({ id }) => isRunning(getUploadStatus(id)))
    toastHelper.showToast({ title: isUploading ? '图片上传中，请稍候' : '部分图片上传失败' })
    return undefined
  }

  // Also when the page is closed by something other than its own buttons.
  onScopeDispose(() => void disposeUploadTasks([...ownIds], { cleanupSource: true }))

  return { room, addImages, removeImage, retryImage, stateOf, storedImages }
}
export type KeyDayImages = ReturnType<typeof useKeyDayImages>
