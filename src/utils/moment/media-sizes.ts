import { bus } from '@/kit/bus'
import type { Size } from '@/kit/media'
import { storage } from '@/kit/storage'
import { coverOf, originalAddress } from './media-address'
import type { Moment } from './records'

const SIZES_KEY = 'varnel:media_sizes'
const MAX_SIZES = 300
/** While pictures scroll by, they are stored together. In ms. */
const STORE_DELAY = 1000
const mediaSizes = new Map(storage.get(SIZES_KEY) || [])
let storeTimer: ReturnType<typeof setTimeout> | undefined

function store(): void {
  storeTimer = undefined
  storage.set(SIZES_KEY, [...mediaSizes].slice(-MAX_SIZES))
}

/** The addresses lead to pictures that others have kept to themselves. */
export function forgetMediaSizes(): void {
  mediaSizes.clear()
  clearTimeout(storeTimer)
  storeTimer = undefined
  storage.remove(SIZES_KEY)
}
bus.on('user:session-ended', forgetMediaSizes)

/**
 * Remembers image sizes, so that space is reserved before loading. In pixels. Of a picture that the service gives in
 * several sizes, the largest counts: its place must not change from one page to the next.
 */
export function setCachedMediaSize(address: string, width: number, height: number): void {
  const key = originalAddress(address)
  const known = mediaSizes.get(key)
  if (!key || !width || !height || (known && known.width >= width)) return
  mediaSizes.set(key, { width, height })
  storeTimer ??= setTimeout(store, STORE_DELAY)
}

export const getCachedMediaSize = (address: string): Size | undefined =>
  mediaSizes.get(originalAddress(address))

export function rememberVideoSize({ media }: Moment): void {
  const [video] = media.videos
  if (video) setCachedMediaSize(coverOf(video), video.width, video.height)
}
