import { bus } from '@/kit/bus'
import { copyOf } from '@/kit/copy'
import { runAndLog } from '@/kit/errors'
import { logger } from '@/kit/log'
import { storage } from '@/kit/storage'
import { buildCacheScope, changeCachesByPrefix } from '../cache-scope'
import type { Author } from '../people'
import { happenedWithin } from '../time-window'
import { rememberVideoSize } from './media-sizes'
import { type Moment, type MomentPage, readHomePage, readMoment, readMomentPage } from './records'

/** Fields for the first screen of a story. Counts and the reader's likes come with the service's answer. */
const SNAPSHOT_FIELDS = [
  ...(['title', 'content', 'is_plain_content', 'ai_summary', 'media', 'location', 'tags', 'topics'] as const),
  ...(['is_public', 'is_featured', 'created_at', 'published_at', 'moment_time'] as const),
] satisfies (keyof Moment)[]

interface StoryDetailSnapshot extends Pick<Moment, (typeof SNAPSHOT_FIELDS)[number]> {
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

function normalizeStoryFeedMoment(moment: Moment): StoryDetailSnapshot | undefined {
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

const STORED_LISTS = [
  'varnel:home_moment_list:',
  'varnelListMomentsSocial_',
  'varnel:settings:collection:',
] as const

/** Nothing of a deleted moment may stay on the phone, also not in the stored rows of lists that aren't open. */
export function removeAllCopies(id: string): void {
  removeStoryDetailCache(id)
  const without = (moments: Moment[]) => moments.filter((moment) => moment.id !== id)
  const shorten = (stored: MomentPage) => {
    const page = readMomentPage(stored)
    return { ...page, moments: without(page.moments) }
  }
  for (const prefix of STORED_LISTS) changeCachesByPrefix(prefix, shorten)
  changeCachesByPrefix('varnel:home_page:', (stored) => {
    const home = readHomePage(stored)
    const { featured_moments, personal_moments } = home
    return {
      ...home,
      featured_moments: without(featured_moments),
      personal_moments: shorten(personal_moments),
    }
  })
  // It may be the one that was shared last.
  storage.remove('SHARE_STORY_DATA')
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
