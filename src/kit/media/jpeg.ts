export interface Size {
  width: number
  height: number
}

export interface Region extends Size {
  x: number
  y: number
}

/** Draws a part of a picture or video and encodes it. `quality` is 0 to 1. */
export function toJpeg(source: CanvasImageSource, from: Region, to: Size, quality: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(to.width, to.height)
  const context = canvas.getContext('2d')!
  // JPEG has no transparency: without white, clear areas turn black.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, to.width, to.height)
  context.imageSmoothingQuality = 'high'
  context.drawImage(source, from.x, from.y, from.width, from.height, 0, 0, to.width, to.height)
  return canvas.convertToBlob({ type: 'image/jpeg', quality })
}
