import { MEDIA_TYPE, type SafeBoxAttachment, type SafeBoxMedia } from '@contract/vault'
import { imageInfo, videoInfo } from '@/kit/media'
import { getMediaFileName, isStored, type UploadMediaItem } from '../upload-media-item'
import type { SafeBoxFile } from './records'

/** "jpg" for "photo.JPG"; '' for names without an ending. */
export const getFileExtension = (name: string): string =>
  /[^/]\.([^./]+)$/.exec(name)?.[1]?.toLowerCase() ?? ''

const about = (item: UploadMediaItem): Pick<SafeBoxMedia, 'size' | 'ext' | 'mime'> => ({
  size: item.size ? String(item.size) : undefined,
  ext: getFileExtension(getMediaFileName(item)) || undefined,
  mime: item.mimeType || undefined,
})

/**
 * What the service stores about a photo or a video at `url`. Sizes that can't be measured are left out, and so are those
 * that it has already.
 */
export async function toSafeBoxMedia(item: UploadMediaItem, url: string): Promise<SafeBoxMedia> {
  const type = item.type === 'video' ? MEDIA_TYPE.VIDEO : MEDIA_TYPE.IMAGE
  if (isStored(item)) return { type, url }
  if (item.type === 'video') {
    const { width, height, duration } = await videoInfo(item.url).catch(() => ({
      width: undefined,
      height: undefined,
      duration: 0,
    }))
    return {
      type,
      url,
      width,
      height,
      duration: String(Math.round(duration)),
      ...about(item),
    }
  }
  const { width, height } = await imageInfo(item.url).catch(() => ({ width: undefined, height: undefined }))
  return { type, url, width, height, ...about(item) }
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

/** A photo, video or file of a vault item: stored, or still on its way. */
export interface VaultAttachment extends UploadMediaItem {
  /** Of a video, in seconds. */
  duration?: number
  /** In seconds since 1970. */
  createdAt?: number
}

/** An empty file can't be uploaded, however often. */
export const canRetry = ({ size }: VaultAttachment): boolean => size !== 0

/** The address without its signature, which changes with every answer. */
export const plainAddress = (url: string): string => url.split('?')[0]!

/** The stored photos, videos and files of an item. Their ids are their plain addresses. */
export const attachmentsOf = ({ medias, files }: SafeBoxFile): VaultAttachment[] => [
  ...medias.map(({ type, url, cover_thumbnail_url, cover_url, size, duration }) => ({
    id: plainAddress(url),
    type: type === MEDIA_TYPE.VIDEO ? ('video' as const) : ('image' as const),
    ...{ url, size, duration, thumbUrl: cover_thumbnail_url || cover_url },
  })),
  ...files.map(({ url, name, size, created_at }) => ({
    id: plainAddress(url),
    type: 'file' as const,
    ...{ url, name, size, createdAt: created_at },
  })),
]
