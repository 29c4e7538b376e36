import { bus } from '@/kit/bus'
import type { Size } from '@/kit/media'
import { storage } from '@/kit/storage'
import { coverOf, originalAddress } from './media-address'
import type { Moment } from './records'

const SIZES_KEY = 'varnel:media_sizes'
const MAX_SIZES = 300
const mediaSizes = new Map(storage.get(SIZES_KEY) || [])

/** The addresses lead to pictures that others have kept to themselves. */
export function forgetMediaSizes(): void {
  mediaSizes.clear()
  storage.remove(SIZES_KEY)
}
bus.on('user:session-ended', forgetMediaSizes)

/** Remembers image sizes, so that space is reserved before loading. In pixels. */
export function setCachedMediaSize(address: string, width: number, height: number): void {
  const key = originalAddress(address)
  const known = mediaSizes.get(key)
  if (!key || !width || !height || (known?.width === width && known.height === height)) return
  mediaSizes.set(key, { width, height })
  storage.set(SIZES_KEY, [...mediaSizes].slice(-MAX_SIZES))
}

export const getCachedMediaSize = (address: string): Size | undefined =>
  mediaSizes.get(originalAddress(address))

export function rememberVideoSize({ media }: Moment): void {
  const [video] = media.videos
  if (video) setCachedMediaSize(coverOf(video), video.width, video.height)
}
