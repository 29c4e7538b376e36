export interface Size {
  width: number
  height: number
}

export interface Region extends Size {
  x: number
  y: number
}

export interface EncodeRequest {
  file: Blob
  quality: number
  size?: Size
  region?: Region
}

/** Of a canvas. An older iPhone draws nothing on a larger one. */
export const MAX_PIXELS = 16_700_000
/** False on iOS before 16.4. */
export const canWorkersDraw = 'OffscreenCanvas' in globalThis

export async function encode({ file, quality, size, region }: EncodeRequest): Promise<Blob> {
  const picture = await createImageBitmap(file)
  const from = region ?? { x: 0, y: 0, width: picture.width, height: picture.height }
  const { width, height } = size ?? from
  return toJpeg(picture, from, { width, height }, quality)
    .catch((error) => {
      const scale = Math.sqrt(MAX_PIXELS / (width * height))
      if (scale >= 1) throw error
      const largest = { width: Math.floor(width * scale), height: Math.floor(height * scale) }
      return toJpeg(picture, from, largest, quality)
    })
    .finally(() => picture.close())
}

/** Draws a part of a picture or video and encodes it. `quality` is 0 to 1. */
export async function toJpeg(
  source: CanvasImageSource,
  from: Region,
  to: Size,
  quality: number,
): Promise<Blob> {
  const canvas = canWorkersDraw ? new OffscreenCanvas(1, 1) : document.createElement('canvas')
  canvas.width = to.width
  canvas.height = to.height
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D
  // JPEG has no transparency: without white, clear areas turn black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, to.width, to.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(source, from.x, from.y, from.width, from.height, 0, 0, to.width, to.height)
  if ('convertToBlob' in canvas) return canvas.convertToBlob({ type: 'image/jpeg', quality })
  const encoded = new Promise<Blob>((resolve, reject) => {
    const finish = (blob: Blob | null) =>
      blob ? resolve(blob) : reject(new Error('the picture is too large'))
    canvas.toBlob(finish, 'image/jpeg', quality)
  })
  // An iPhone keeps the memory of a canvas for some time, and has little for all of them.
  return encoded.finally(() => (canvas.width = 0))
}
