import { bus } from '@/kit/bus'
import type { Size } from '@/kit/media'
import { storage } from '@/kit/storage'
import { coverOf, originalAddress } from './media-address'
import type { Moment } from './records'

const SIZES_KEY = 'varnel:media_sizes'
const MAX_SIZES = 300
/** The next start begins with the same pictures as this one: their sizes are stored, however many follow. */
const MAX_FIRST = 50
/** The sides of small pictures are rounded: up to this difference the proportions count as the same. */
const TOLERANCE = 0.05
/** While pictures scroll by, they are stored together. In ms. */
const STORE_DELAY = 1000
const mediaSizes = new Map(storage.get(SIZES_KEY) || [])
const firstUsed = new Set<string>()
let storeTimer: ReturnType<typeof setTimeout> | undefined

function store(): void {
  storeTimer = undefined
  const sizes = [...mediaSizes]
  const first = sizes.filter(([key]) => firstUsed.has(key))
  storage.set(SIZES_KEY, [...new Map([...sizes.slice(-MAX_SIZES), ...first])])
}

/** The addresses lead to pictures that others have kept to themselves. */
export function forgetMediaSizes(): void {
  mediaSizes.clear()
  firstUsed.clear()
  clearTimeout(storeTimer)
  storeTimer = undefined
  storage.remove(SIZES_KEY)
}
bus.on('user:session-ended', forgetMediaSizes)

const haveSameShape = (one: Size, other: Size) =>
  Math.abs((one.width * other.height) / (one.height * other.width) - 1) < TOLERANCE

/**
 * Remembers image sizes, so that space is reserved before loading. In pixels. Of a picture that the service gives in
 * several sizes, the largest counts: its place must not change from one page to the next. Other proportions correct a
 * size that was stored wrongly.
 */
export function setCachedMediaSize(address: string, width: number, height: number): void {
  const key = originalAddress(address)
  const known = mediaSizes.get(key)
  const size = { width, height }
  if (!key || !width || !height) return
  if (known && known.width >= width && haveSameShape(known, size)) return
  mediaSizes.set(key, size)
  storeTimer ??= setTimeout(store, STORE_DELAY)
}

export function getCachedMediaSize(address: string): Size | undefined {
  const key = originalAddress(address)
  if (firstUsed.size < MAX_FIRST) firstUsed.add(key)
  return mediaSizes.get(key)
}

/** What was measured stays: the service may have the sides of a turned video the wrong way round. */
export function rememberVideoSize({ media }: Moment): void {
  const [video] = media.videos
  if (video && !mediaSizes.has(originalAddress(coverOf(video))))
    setCachedMediaSize(coverOf(video), video.width, video.height)
}
