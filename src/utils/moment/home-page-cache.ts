import { optional } from '../answers'
import {
  buildCacheScope,
  changeCachesByPrefix,
  clearCacheByPrefix,
  readScopedCache,
  writeScopedCache,
} from '../cache-scope'
import { type HomePage, type Moment, type MomentPage, readHomePage, readMomentPage } from './records'

/** Caches for the moment tab, shown until the first answer arrives. */
interface ListPart {
  tagId?: string
  cursor?: string
}

const homeKey = (userId: string) => `varnel:home_page:${buildCacheScope(userId)}` as const
const listPrefix = (userId: string) => `varnel:home_moment_list:${buildCacheScope(userId)}:` as const
/** In place of a tag. */
const ALL = 'all'
const listKey = (userId: string, { tagId, cursor }: ListPart) =>
  `${listPrefix(userId)}${tagId || ALL}:${cursor || 'first'}` as const

export const readHomePageCache = (userId: string): HomePage | undefined =>
  optional(readHomePage)(readScopedCache(homeKey(userId), userId))

export const writeHomePageCache = (userId: string, page: HomePage | undefined): void =>
  writeScopedCache(homeKey(userId), userId, page)

export const readHomeMomentListCache = (userId: string, part: ListPart = {}): MomentPage | undefined =>
  optional(readMomentPage)(readScopedCache(listKey(userId, part), userId))

/** A new first page deletes the cached next pages. */
export function writeHomeMomentListCache(
  userId: string,
  page: MomentPage | undefined,
  part: ListPart = {},
): void {
  if (page && !part.cursor) clearCacheByPrefix(listKey(userId, part).replace(/first$/, ''))
  writeScopedCache(listKey(userId, part), userId, page)
}

/** Changes the moments in all cached pages of a user. `change` also gets their tag, and whether no page follows. */
export function changeHomeMomentListCaches(
  userId: string,
  change: (moments: Moment[], tagId: string, isEnd: boolean) => Moment[],
): void {
  if (!userId) return
  const prefix = listPrefix(userId)
  changeCachesByPrefix(prefix, (stored, key) => {
    const { moments, next_cursor } = readMomentPage(stored)
    const [part = ''] = key.slice(prefix.length).split(':')
    return { moments: change(moments, part === ALL ? '' : part, !next_cursor), next_cursor }
  })
}
