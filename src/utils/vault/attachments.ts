import { MEDIA_TYPE, type SafeBoxAttachment, type SafeBoxMedia } from '@contract/vault'
import { imageInfo, videoInfo } from '@/kit/media'
import { getMediaFileName, type UploadMediaItem } from '../upload-media-item'

/** "jpg" for "photo.JPG"; '' for names without an ending. */
export const getFileExtension = (name: string): string =>
  /[^/]\.([^./]+)$/.exec(name)?.[1]?.toLowerCase() ?? ''

const about = (item: UploadMediaItem) => ({
  size: item.size ? String(item.size) : undefined,
  ext: getFileExtension(getMediaFileName(item)) || undefined,
  mime: item.mimeType || undefined,
})

/** What the service stores about a photo or a video at `url`. Sizes that can't be measured are left out. */
export async function toSafeBoxMedia(item: UploadMediaItem, url: string): Promise<SafeBoxMedia> {
  if (item.type === 'video') {
    const { width, height, duration } = await videoInfo(item.url).catch(() => ({
      width: undefined,
      height: undefined,
      duration: 0,
    }))
    return {
      type: MEDIA_TYPE.VIDEO,
      url,
      width,
      height,
      duration: String(Math.round(duration)),
      ...about(item),
    }
  }
  const { width, height } = await imageInfo(item.url).catch(() => ({ width: undefined, height: undefined }))
  return { type: MEDIA_TYPE.IMAGE, url, width, height, ...about(item) }
}

export const toSafeBoxAttachment = (item: UploadMediaItem, url: string): SafeBoxAttachment => ({
  url,
  name: getMediaFileName(item),
  ...about(item),
})

const UNITS = ['B', 'KB', 'MB', 'GB']

/** "512 B", "1.5 KB"; '' for nothing. */
export function formatFileSize(bytes: number): string {
  if (!bytes) return ''
  const unit = Math.min(UNITS.length - 1, Math.floor(Math.log2(bytes) / 10))
  return `${unit ? (bytes / 1024 ** unit).toFixed(1) : bytes} ${UNITS[unit]}`
}
