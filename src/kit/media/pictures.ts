/** Reading and writing picture and film data with what the browser has. */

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
  // A JPEG knows no transparency; what was clear is to be white, not black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, to.width, to.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(source, from.x, from.y, from.width, from.height, 0, 0, to.width, to.height)
  return new Promise((resolve, reject) => {
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('too large'))), 'image/jpeg', quality)
  })
}

/** The pixels as people see them: turned upright where the camera only noted how it was held. */
export async function measurePicture(file: Blob): Promise<Size> {
  const picture = await createImageBitmap(file)
  const { width, height } = picture
  picture.close()
  return { width, height }
}

/** `quality` from 0 to 1; without `region` the whole picture, without `size` in its own size. */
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

export interface Film extends Size {
  /** In seconds. */
  duration: number
}

/** Reads a film's measures, and a frame near its start when asked for. */
export function readFilm(address: string, withFrame: true): Promise<Film & { frame: Blob }>
export function readFilm(address: string, withFrame?: false): Promise<Film>
export async function readFilm(address: string, withFrame = false): Promise<Film & { frame?: Blob }> {
  const video = document.createElement('video')
  const heard = (event: string) =>
    new Promise<void>((resolve, reject) => {
      video.addEventListener(event, () => resolve(), { once: true })
      video.addEventListener('error', () => reject(new Error(video.error?.message)), { once: true })
    })
  Object.assign(video, { muted: true, playsInline: true, preload: withFrame ? 'auto' : 'metadata' })
  video.crossOrigin = 'anonymous'
  try {
    const loaded = heard(withFrame ? 'loadeddata' : 'loadedmetadata')
    video.src = address
    await loaded
    const film = { duration: video.duration, width: video.videoWidth, height: video.videoHeight }
    if (!withFrame) return film
    const moved = heard('seeked')
    video.currentTime = Math.min(1, video.duration / 2)
    await moved
    return { ...film, frame: await toJpeg(video, { x: 0, y: 0, ...film }, film, 0.8) }
  } finally {
    video.removeAttribute('src')
    video.load()
  }
}
