/** Reads and writes pictures and videos with the browser's own functions. */

import { withTimeout } from '../with-timeout'
import { canWorkersDraw, encode, type EncodeRequest, type Region, type Size, toJpeg } from './jpeg'

/** A phone that saves power may load nothing of a video before it plays. Then nobody waits longer for a picture, in ms. */
const COVER_TIME = 10_000

export type { Region, Size }

/** Size in pixels, after applying the camera's rotation. */
export async function measurePicture(file: Blob): Promise<Size> {
  const picture = await createImageBitmap(file)
  const { width, height } = picture
  picture.close()
  return { width, height }
}

/**
 * `quality` is 0 to 1. Without `region` the whole picture is used, without `size` its own size. Runs in a worker,
 * where those can draw, because a large photo would stop the page for some frames.
 */
export async function encodePicture(
  file: Blob,
  quality: number,
  size?: Size,
  region?: Region,
): Promise<Blob> {
  const request: EncodeRequest = { file, quality, size, region }
  if (!canWorkersDraw) return encode(request)
  const worker = new Worker(new URL('./encode-worker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise<Blob>((resolve, reject) => {
      const fail = () => reject(new Error('the picture cannot be read'))
      worker.onerror = fail
      worker.onmessage = ({ data }: MessageEvent<Blob | undefined>) => (data ? resolve(data) : fail())
      worker.postMessage(request)
    })
  } finally {
    worker.terminate()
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
  const inTime = async (event: Promise<void>) => {
    const isHere = await withTimeout(
      event.then(() => true),
      COVER_TIME,
    )
    if (!isHere) throw new Error('no picture in time')
  }
  Object.assign(video, { muted: true, playsInline: true, preload: withCover ? 'auto' : 'metadata' })
  video.crossOrigin = 'anonymous'
  try {
    const loaded = withCover ? inTime(once('loadeddata')) : once('loadedmetadata')
    video.src = address
    // Without it an iPhone loads no picture before the user plays it.
    video.load()
    await loaded
    // Recordings may not tell their duration: it is infinite then.
    const duration = Number.isFinite(video.duration) ? video.duration : 0
    const info = { duration, width: video.videoWidth, height: video.videoHeight }
    if (!withCover) return info
    const seeked = inTime(once('seeked'))
    video.currentTime = Math.min(1, video.duration / 2)
    await seeked
    return { ...info, cover: await toJpeg(video, { x: 0, y: 0, ...info }, info, 0.8) }
  } finally {
    video.removeAttribute('src')
    video.load()
  }
}
