import { logger } from '@/kit/log'
import { compressImage, imageInfo } from '@/kit/media'

interface CompressOptions {
  /** 0 to 100. */
  quality?: number
  /** Of the longer side, in pixels. */
  maxSize?: number
  /** In bytes. A larger file is compressed once, whatever comes out. */
  targetSize?: number
}

const log = logger('[MediaPicker]')

/**
 * Makes a chosen photo smaller if it is too large. Returns the path, size and measures of the new file, or those of the
 * photo itself if it is small enough or can't be compressed.
 */
export async function compressPickedImage(
  path: string,
  { quality = 80, maxSize = 1920, targetSize = 5 * 1024 * 1024 }: CompressOptions = {},
) {
  const photo = await imageInfo(path)
  const { width, height } = photo
  const scale = Math.min(1, maxSize / Math.max(width, height))
  if (scale === 1 && photo.size <= targetSize) return photo
  try {
    const size = { width: Math.round(width * scale), height: Math.round(height * scale) }
    return await imageInfo(await compressImage({ path, quality, size }))
  } catch (error) {
    log.warn('图片压缩失败，使用原图:', error)
    return photo
  }
}
