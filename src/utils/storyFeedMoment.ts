import { bus } from '@/kit/bus'
import { copyOf } from '@/kit/copy'
import { runAndLog } from '@/kit/errors'
import { logger } from '@/kit/log'
import type { Size } from '@/kit/media'
import { storage } from '@/kit/storage'
import { buildCacheScope } from './cache-scope'
import { coverOf, originalAddress } from './moment/media-address'
import { type Moment, readMoment } from './moment/records'
import type { Author } from './people'
import { happenedWithin } from './time-window'

/** A change of a story that the feeds apply without loading again. */
export interface StoryFeedPatch {
  action: 'create' | 'update' | 'delete'
  id: string
  /** The whole story after the change. */
  moment?: Moment
}

declare module '@/kit/bus' {
  interface BusEvents {
    momentDeleted: { id: string }
    momentTagsChanged: void
    refreshFeaturedList: void
    refreshStoryList: void
    storyFeedMomentPatched: StoryFeedPatch
    updateShortNote: Moment
  }
}

/** Fields for the first screen of a story. Counts and the reader's likes come with the service's answer. */
const SNAPSHOT_FIELDS = [
  ...(['title', 'content', 'is_plain_content', 'ai_summary', 'media', 'location', 'tags', 'topics'] as const),
  ...(['is_public', 'is_featured', 'created_at', 'published_at', 'moment_time'] as const),
] satisfies (keyof Moment)[]

export interface StoryDetailSnapshot extends Pick<Moment, (typeof SNAPSHOT_FIELDS)[number]> {
  id: string
  user: Pick<Author, 'id' | 'username' | 'avatar' | 'gender' | 'display_profiles'>
}

/** `prefetch`: written by a list before it opens the story. `detail`: the service's answer for the story. */
type Source = 'prefetch' | 'detail'

export interface StoryDetailCacheEntry {
  data: StoryDetailSnapshot
  timestamp: number
  scope: string
  source: Source
}

const PREFIX = 'varnel:story_detail:'
const LIFETIME = 7 * 24 * 60 * 60 * 1000
const log = logger('[StoryCache]')

const memoryCache = new Map<string, { data: StoryDetailSnapshot; source: Source }>()
bus.on('user:session-ended', () => memoryCache.clear())

const keyOf = (id: string) => `${PREFIX}${buildCacheScope()}:${id}` as const

export function normalizeStoryFeedMoment(moment: Moment): StoryDetailSnapshot | undefined {
  const id = moment.id.trim()
  if (!id) return undefined
  rememberVideoSize(moment)
  const fields = Object.fromEntries(
    SNAPSHOT_FIELDS.map((field) => [field, moment[field]]),
  ) as unknown as StoryDetailSnapshot
  const { id: authorId, username, avatar, gender, display_profiles } = moment.user
  const user = { id: authorId, username, avatar, gender, display_profiles }
  return copyOf({ ...fields, id, user })
}

/** Only a `detail` can be persisted, for a week. */
export function writeStoryDetailCache(
  moment: Moment,
  { source = 'prefetch', persist = false }: { source?: Source; persist?: boolean } = {},
): void {
  const data = normalizeStoryFeedMoment(moment)
  if (!data) return
  const key = keyOf(data.id)
  memoryCache.set(key, { data, source })
  if (!persist || source !== 'detail') return
  removeExpired()
  const entry: StoryDetailCacheEntry = { data, timestamp: Date.now(), scope: buildCacheScope(), source }
  runAndLog(() => storage.set(key, entry), log.error, 'not written:', key)
}

export function readStoryDetailCache(
  id: string,
  { allowPrefetch = false } = {},
): StoryDetailSnapshot | undefined {
  const key = keyOf(id.trim())
  const known = memoryCache.get(key)
  if (known && (allowPrefetch || known.source === 'detail')) return known.data
  const data = runAndLog(() => readStored(key, id.trim()), log.error, 'not read:', key)
  if (data) memoryCache.set(key, { data, source: 'detail' })
  return data
}

export function removeStoryDetailCache(id: string): void {
  const key = keyOf(id.trim())
  memoryCache.delete(key)
  runAndLog(() => storage.remove(key), log.error, 'not removed:', key)
}

function readStored(key: ReturnType<typeof keyOf>, id: string): StoryDetailSnapshot | undefined {
  const entry = storage.get(key)
  if (!entry || entry.data?.id !== id) return undefined
  if (entry.source === 'detail' && entry.scope === buildCacheScope() && !isExpired(entry))
    return normalizeStoryFeedMoment(readMoment(entry.data))
  storage.remove(key)
  return undefined
}

const isExpired = ({ timestamp }: StoryDetailCacheEntry) => !happenedWithin(LIFETIME, timestamp)

let hasRemovedExpired = false

/** Runs once per run, so that old stories don't fill the phone. */
function removeExpired(): void {
  if (hasRemovedExpired) return
  hasRemovedExpired = true
  for (const key of storage.keys()) {
    if (!key.startsWith(PREFIX)) continue
    const entry = storage.get(key as ReturnType<typeof keyOf>)
    if (!entry || isExpired(entry)) storage.remove(key)
  }
}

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

function rememberVideoSize({ media }: Moment): void {
  const [video] = media.videos
  if (video) setCachedMediaSize(coverOf(video), video.width, video.height)
}

const ENTITIES: Record<string, string> = {
  ...{ '&nbsp;': ' ', '&amp;': '&', '&lt;': '<', '&gt;': '>' },
  ...{ '&quot;': '"', '&#39;': "'" },
}
const decodeEntities = (text: string): string =>
  text.replace(/&(?:nbsp|amp|lt|gt|quot|#39);/g, (entity) => ENTITIES[entity]!)

/** A "<" that begins no tag was typed by a person. */
const TAGS = /<[a-z/!][^>]*>/gi
const LINE_ENDS = /<br\s*\/?>|<\/(?:h[1-6]|p|li|div)>/gi

/** Removes HTML from a text. Returns one line unless `keepBreaks` is set. */
export function htmlToPlainText(html: string, keepBreaks = false): string {
  const text = html
    .replace(/<video\b[^>]*>.*?<\/video>|<(?:img|source)\b[^>]*>/gis, ' ')
    .replace(LINE_ENDS, keepBreaks ? '\n' : '')
    .replace(TAGS, '')
  // Some editors escape text twice.
  const plainText = decodeEntities(decodeEntities(text))
  if (!keepBreaks) return plainText.replace(/\s+/g, ' ').trim()
  return plainText
    .replace(/\r\n?/g, '\n')
    .replace(/[ \t]*\n[ \t]*/g, '\n')
    .replace(/[ \t]+/g, ' ')
    .trim()
}
