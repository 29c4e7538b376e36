import { type Region, type Size, toJpeg } from './jpeg'

export interface EncodeRequest {
  file: Blob
  quality: number
  size?: Size
  region?: Region
}

async function encode({ file, quality, size, region }: EncodeRequest): Promise<Blob> {
  const picture = await createImageBitmap(file)
  const from = region ?? { x: 0, y: 0, width: picture.width, height: picture.height }
  return toJpeg(picture, from, size ?? from, quality)
}

/** Answers with the picture, or with undefined if the file can't be read. */
self.onmessage = async ({ data }: MessageEvent<EncodeRequest>) =>
  self.postMessage(await encode(data).catch(() => undefined))
