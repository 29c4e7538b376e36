import type { Author, Moment } from '@contract/moments'
import { bus } from '@/kit/bus'
import { copyOf } from '@/kit/copy'
import { attempt } from '@/kit/errors'
import { logger } from '@/kit/log'
import type { Size } from '@/kit/media'
import { storage } from '@/kit/storage'
import { buildCacheScope } from './cache-scope'
import { originalAddress, stillOf } from './moment/media-address'

/** One change of a story that the feeds take over without loading again. */
export interface StoryFeedPatch {
  action: 'create' | 'update' | 'delete'
  id: string
  /** The whole story after the change. */
  moment?: Moment
  targets?: ('all' | 'city')[]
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

/** What the first screen of a story needs; counts and the reader's own marks come with the service's answer. */
const SHOWN_FIRST = [
  ...(['title', 'content', 'is_plain_content', 'ai_summary', 'media', 'location', 'tags', 'topics'] as const),
  ...(['is_public', 'is_featured', 'created_at', 'published_at', 'moment_time'] as const),
] satisfies (keyof Moment)[]

export interface StoryDetailSnapshot extends Pick<Moment, (typeof SHOWN_FIRST)[number]> {
  id: string
  user?: Pick<Author, 'id' | 'username' | 'avatar' | 'gender' | 'display_profiles'>
}

/** `prefetch`: left by a list for the page that it opens. `detail`: the service's own answer for the story. */
type Source = 'prefetch' | 'detail'

export interface StoryDetailCacheEntry {
  data: StoryDetailSnapshot
  timestamp: number
  scope: string
  source: Source
}

const PREFIX = 'varnel:story_detail:'
const LIFE = 7 * 24 * 60 * 60 * 1000
const log = logger('[StoryCache]')
const noting = (what: string, key: string) => (error: unknown) => log.error(`not ${what}:`, key, error)

const held = new Map<string, { data: StoryDetailSnapshot; source: Source }>()
bus.on('user:session-ended', () => held.clear())

const idOf = (id: unknown): string => String(id ?? '').trim()
const keyOf = (id: string) => `${PREFIX}${buildCacheScope()}:${id}` as const

export function normalizeStoryFeedMoment(moment: Moment): StoryDetailSnapshot | undefined {
  const id = idOf(moment.id)
  if (!id) return undefined
  rememberFilmSize(moment)
  const facts = Object.fromEntries(SHOWN_FIRST.map((field) => [field, moment[field]]))
  const { id: authorId, username, avatar, gender, display_profiles = [] } = moment.user ?? {}
  const author = {
    ...{ id: authorId, username, avatar, gender },
    display_profiles: display_profiles.flatMap(({ display_text }) => (display_text ? { display_text } : [])),
  }
  return copyOf({ ...facts, id, ...(moment.user && { user: author }) })
}

/** Only a `detail` can be persisted; it then serves for a week. */
export function writeStoryDetailCache(
  moment: Moment,
  { source = 'prefetch', persist = false }: { source?: Source; persist?: boolean } = {},
): void {
  const data = normalizeStoryFeedMoment(moment)
  if (!data) return
  const key = keyOf(data.id)
  held.set(key, { data, source })
  if (!persist || source !== 'detail') return
  removeExpired()
  const entry: StoryDetailCacheEntry = { data, timestamp: Date.now(), scope: buildCacheScope(), source }
  attempt(() => storage.set(key, entry), noting('written', key))
}

export function readStoryDetailCache(
  id: string,
  { allowPrefetch = false } = {},
): StoryDetailSnapshot | undefined {
  const key = keyOf(idOf(id))
  const known = held.get(key)
  if (known && (allowPrefetch || known.source === 'detail')) return known.data
  const data = attempt(() => readStored(key, idOf(id)), noting('read', key))
  if (data) held.set(key, { data, source: 'detail' })
  return data
}

export function removeStoryDetailCache(id: string): void {
  const key = keyOf(idOf(id))
  held.delete(key)
  attempt(() => storage.remove(key), noting('removed', key))
}

function readStored(key: ReturnType<typeof keyOf>, id: string): StoryDetailSnapshot | undefined {
  const entry = storage.get(key)
  if (!entry || entry.data?.id !== id) return undefined
  if (entry.source === 'detail' && entry.scope === buildCacheScope() && !isExpired(entry)) return entry.data
  storage.remove(key)
  return undefined
}

const isExpired = ({ timestamp }: StoryDetailCacheEntry) => Date.now() - timestamp > LIFE

let hasRemovedExpired = false

/** Once a run, or stories that nobody opens again would fill the phone. */
function removeExpired(): void {
  if (hasRemovedExpired) return
  hasRemovedExpired = true
  for (const key of storage.keys()) {
    if (!key.startsWith(PREFIX)) continue
    const entry = storage.get(key as ReturnType<typeof keyOf>)
    if (!entry || isExpired(entry)) storage.remove(key)
  }
}

const SIZES = 'varnel:media_sizes'
const SIZES_KEPT = 300
const mediaSizes = new Map(storage.get(SIZES) || [])
bus.on('user:session-ended', () => {
  mediaSizes.clear()
  storage.remove(SIZES)
})

/**
 * In pixels. Whatever shows the same picture next, also after the next start, leaves it its room before it has
 * loaded.
 */
export function setCachedMediaSize(address: string, width = 0, height = 0): void {
  const key = originalAddress(address)
  const known = mediaSizes.get(key)
  if (!key || !width || !height || (known?.width === width && known.height === height)) return
  mediaSizes.set(key, { width, height })
  storage.set(SIZES, [...mediaSizes].slice(-SIZES_KEPT))
}

export const getCachedMediaSize = (address: string): Size | undefined =>
  mediaSizes.get(originalAddress(address))

function rememberFilmSize({ media }: Moment): void {
  const [film] = media?.videos ?? []
  if (!film) return
  const first = (side: 'width' | 'height') =>
    ([side, `video_${side}`, `cover_${side}`, `poster_${side}`] as const)
      .map((field) => Number(film[field]))
      .find((length) => length > 0)
  setCachedMediaSize(stillOf(film), first('width'), first('height'))
}

const ENTITIES: Record<string, string> = {
  ...{ '&nbsp;': ' ', '&amp;': '&', '&lt;': '<', '&gt;': '>' },
  ...{ '&quot;': '"', '&#39;': "'" },
}
const decode = (text: string): string =>
  text.replace(/&(?:nbsp|amp|lt|gt|quot|#39);/g, (entity) => ENTITIES[entity]!)

/** The words of a text with markup, in one line unless its breaks are wanted. */
export function htmlToPlainText(html = '', keepBreaks = false): string {
  const breaks = keepBreaks ? /<br\s*\/?>|<\/(?:p|div)>/gi : /(?!)/g
  const words = html
    .replace(/<video\b[^>]*>.*?<\/video>|<(?:img|source)\b[^>]*>/gis, ' ')
    .replace(breaks, '\n')
    .replace(/<[^>]*>/g, '')
  // Some editors have escaped their text twice.
  const text = decode(decode(words))
  if (!keepBreaks) return text.replace(/\s+/g, ' ').trim()
  return text
    .replace(/\r\n?/g, '\n')
    .replace(/[ \t]*\n[ \t]*/g, '\n')
    .replace(/[ \t]+/g, ' ')
    .trim()
}
