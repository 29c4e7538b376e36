/** Reads and writes pictures and videos with the browser's own functions. */

export interface Size {
  width: number
  height: number
}

export interface Region extends Size {
  x: number
  y: number
}

function toJpeg(source: CanvasImageSource, from: Region, to: Size, quality: number): Promise<Blob> {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, to)
  const context = canvas.getContext('2d')!
  // JPEG has no transparency: without white, clear areas turn black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, to.width, to.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(source, from.x, from.y, from.width, from.height, 0, 0, to.width, to.height)
  return new Promise((resolve, reject) => {
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('too large'))), 'image/jpeg', quality)
  })
}

/** Size in pixels, after applying the camera's rotation. */
export async function measurePicture(file: Blob): Promise<Size> {
  const picture = await createImageBitmap(file)
  const { width, height } = picture
  picture.close()
  return { width, height }
}

/** `quality` is 0 to 1. Without `region` the whole picture is used, without `size` its own size. */
export async function encodePicture(
  file: Blob,
  quality: number,
  size?: Size,
  region?: Region,
): Promise<Blob> {
  const picture = await createImageBitmap(file)
  const from = region ?? { x: 0, y: 0, width: picture.width, height: picture.height }
  try {
    return await toJpeg(picture, from, size ?? { width: from.width, height: from.height }, quality)
  } finally {
    picture.close()
  }
}

export interface VideoInfo extends Size {
  /** In seconds. */
  duration: number
}

/** Reads a video's size and duration, and a picture near its start if wanted. */
export function readVideo(address: string, withCover: true): Promise<VideoInfo & { cover: Blob }>
export function readVideo(address: string, withCover?: false): Promise<VideoInfo>
export async function readVideo(address: string, withCover = false): Promise<VideoInfo & { cover?: Blob }> {
  const video = document.createElement('video')
  const once = (event: string) =>
    new Promise<void>((resolve, reject) => {
      video.addEventListener(event, () => resolve(), { once: true })
      video.addEventListener('error', () => reject(new Error(video.error?.message)), { once: true })
    })
  Object.assign(video, { muted: true, playsInline: true, preload: withCover ? 'auto' : 'metadata' })
  video.crossOrigin = 'anonymous'
  try {
    const loaded = once(withCover ? 'loadeddata' : 'loadedmetadata')
    video.src = address
    await loaded
    const info = { duration: video.duration, width: video.videoWidth, height: video.videoHeight }
    if (!withCover) return info
    const seeked = once('seeked')
    video.currentTime = Math.min(1, video.duration / 2)
    await seeked
    return { ...info, cover: await toJpeg(video, { x: 0, y: 0, ...info }, info, 0.8) }
  } finally {
    video.removeAttribute('src')
    video.load()
  }
}
