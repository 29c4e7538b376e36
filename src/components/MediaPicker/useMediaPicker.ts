import { type MaybeRefOrGetter, type Ref, ref, shallowRef, toValue } from 'vue'
import { ensurePermission } from '@/hooks/permission'
import { dropPicked } from '@/hooks/upload/dropPicked'
import { guardedPick } from '@/hooks/upload/guarded-pick'
import { toMediaItem } from '@/hooks/upload/picture-selector'
import { logger } from '@/kit/log'
import { chooseMedia, type ChooserOptions, type Crop, type MediaKind, previewImage } from '@/kit/media'
import { toastHelper } from '@/utils/toast'
import type { UploadMediaItem } from '@/utils/upload-media-item'
import { compressPickedImage } from './compressPickedImage'
import { admit, isTooLarge, type Limits } from './selection'

/** A chosen photo or video on the phone. */
export interface MediaPickerItem extends UploadMediaItem {
  type: MediaKind
  /** In pixels. */
  width: number
  height: number
  /** Of a video, in seconds. */
  duration?: number
}

export interface PickOptions extends Partial<Limits> {
  /** Photos and videos by default. */
  mediaType?: MediaKind[]
  /** Both by default. */
  sourceType?: ('album' | 'camera')[]
  /** Lets the user crop each photo to this size, if only photos are offered. */
  crop?: Crop
  /** Treats photos as with `crop`: they are compressed more, and a failure shows no toast. */
  forceChooseImage?: boolean
}

const TARGET_SIZE = 3 * 1024 * 1024
const log = logger('[MediaPicker]')
const tell = (title: string) => toastHelper.showToast({ title })

async function requirePermission(sourceType: string[]): Promise<true> {
  const kind = sourceType.includes('album') ? 'photoLibrary' : 'camera'
  if (!(await ensurePermission(kind))) throw new Error('Permission denied')
  return true
}

async function choose(options: ChooserOptions, isFailureTold: boolean): Promise<MediaPickerItem[]> {
  const chosen = await chooseMedia(options).catch((error: Error) => {
    const { message } = error
    log.warn('nothing chosen:', message)
    if (isFailureTold && message && !message.includes('cancel')) tell(`选择文件失败: ${message}`)
    throw error
  })
  return chosen.map((file) => {
    const { kind: type, width, height, duration } = file
    return { ...toMediaItem(file), type, width, height, duration }
  })
}

async function shrink(item: MediaPickerItem, quality: number): Promise<MediaPickerItem> {
  if (item.type === 'video') return item
  const options = { quality, targetSize: TARGET_SIZE }
  const made = await compressPickedImage(item.url, options).catch(() => undefined)
  if (!made || made.path === item.url) return item
  dropPicked([item])
  const { path, size, width, height } = made
  return { ...item, url: path, thumbUrl: path, mimeType: 'image/jpeg', size, width, height }
}

/**
 * Lets the user choose photos and videos, and keeps those that fit together. They stay on the phone until
 * `useTosUploader` uploads them.
 */
export function useMediaPicker(
  options: MaybeRefOrGetter<PickOptions> = {},
  selectedMedia: Ref<MediaPickerItem[]> = ref([]),
) {
  /** For a `FullScreenVideo`. */
  const shownVideo = shallowRef<MediaPickerItem>()

  /**
   * Returns what was added. Its own options go before those of the hook. Throws if the selection is full, if a permission
   * is refused, and if the chooser is cancelled or fails; the user has been told what he must know.
   */
  async function pickMedia(ownOptions: PickOptions = {}): Promise<MediaPickerItem[]> {
    const wanted = { ...toValue(options), ...ownOptions }
    const { mediaType = ['image', 'video'], sourceType = ['album', 'camera'], crop } = wanted
    const { count = 9, maxImageCount = 9, maxVideoCount = 1, allowMix = false } = wanted
    const limits = { count, maxImageCount, maxVideoCount, allowMix }

    const room = count - selectedMedia.value.length
    const { notice } = admit(selectedMedia.value, [], limits)
    if (notice) tell(notice)
    if (notice || room <= 0) throw new Error('Limit exceeded')

    const hasPhoto = selectedMedia.value.some(({ type }) => type === 'image')
    const kinds: MediaKind[] = hasPhoto && !allowMix ? ['image'] : mediaType
    const isForPhotos = kinds.join() === 'image' && (crop !== undefined || wanted.forceChooseImage === true)
    const request: ChooserOptions = {
      count: room,
      kinds,
      source: sourceType.length === 1 ? sourceType[0] : undefined,
      crop: isForPhotos && crop ? { ...crop, circle: crop.width === crop.height } : undefined,
    }
    const pick = async () => keepFitting(await choose(request, !isForPhotos), limits, isForPhotos ? 80 : 95)
    const added = await guardedPick([], pick, () => requirePermission(sourceType))
    if (added?.length) selectedMedia.value = [...selectedMedia.value, ...added]
    return added ?? []
  }

  async function keepFitting(chosen: MediaPickerItem[], limits: Limits, quality: number) {
    const { admitted, notice } = admit(selectedMedia.value, chosen, limits)
    if (notice) tell(notice)
    dropPicked(chosen.filter((item) => !admitted.includes(item)))
    if (chosen.every(isTooLarge)) throw new Error('No valid files selected')
    const kept: MediaPickerItem[] = []
    // One after the other: each needs a lot of memory.
    for (const item of admitted) kept.push(await shrink(item, quality))
    return kept
  }

  function removeMedia(index: number): void {
    selectedMedia.value = selectedMedia.value.filter((_, position) => position !== index)
  }

  function previewMedia(item: MediaPickerItem): void {
    if (item.type === 'video') return void (shownVideo.value = item)
    const photos = selectedMedia.value.filter(({ type }) => type === 'image')
    void previewImage({ urls: photos.map(({ url }) => url), current: item.url })
  }

  return { selectedMedia, shownVideo, pickMedia, removeMedia, previewMedia }
}
