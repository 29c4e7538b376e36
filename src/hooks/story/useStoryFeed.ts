import type { MomentsRequest } from '@contract/moments'
import { usePagedList } from '@/hooks/list/usePagedList'
import { useUserStore } from '@/store/modules/user'
import { optional } from '@/utils/answers'
import { buildCacheScope, changeCachesByPrefix, readScopedCache, writeScopedCache } from '@/utils/cache-scope'
import { fetchMoments } from '@/utils/moment/calls'
import { type Moment, readMomentPage } from '@/utils/moment/records'
import { followStoryChanges } from '@/utils/moment/story-changes'

const HALF_A_DAY = 12 * 60 * 60 * 1000
const FULL_PAGE = 10

/**
 * A list of stories. Its first page is stored, so that it stands at once, also without network. With `keepsAll` all
 * pages are, for half a day, and also when the user clears the cache.
 */
export function useStoryFeed(
  query: () => MomentsRequest | undefined,
  { takesNew = false, keepsAll = false } = {},
) {
  const user = useUserStore()
  function keyOf(userId: string, request: MomentsRequest) {
    const scope = buildCacheScope(userId)
    return keepsAll
      ? (`varnel:settings:collection:${scope}:${request.biz}` as const)
      : (`varnelListMomentsSocial_${scope}_${JSON.stringify(request)}` as const)
  }

  const list = usePagedList<Moment, { owner: string; request: MomentsRequest }>({
    fullPage: keepsAll ? FULL_PAGE : 1,
    query() {
      const [owner, request] = [user.userInfo?.id, query()]
      return owner && request ? { owner, request } : undefined
    },
    readCache({ cursor, query: { owner, request } }) {
      if (cursor) return undefined
      const stored = readScopedCache(keyOf(owner, request), owner, keepsAll ? HALF_A_DAY : undefined)
      const page = optional(readMomentPage)(stored)
      return page?.moments.length ? { items: page.moments, next: page.next_cursor } : undefined
    },
    writeCache: keepsAll
      ? ({ items: moments, next: next_cursor }, { owner, request }) =>
          writeScopedCache(keyOf(owner, request), owner, { moments, next_cursor })
      : undefined,
    async fetch({ cursor, query: { owner, request }, signal, limit }) {
      const size = keepsAll ? { limit: String(limit) } : {}
      const [, page] = await fetchMoments({ ...request, ...size, cursor }, { signal, isShowToast: false })
      if (!cursor && !keepsAll) writeScopedCache(keyOf(owner, request), owner, page)
      return page && { items: page.moments, next: page.next_cursor }
    },
  })
  /** In the stored page too: without network it stands alone. */
  const change: typeof list.change = (apply) => {
    list.change(apply)
    const [owner, request] = [user.userInfo?.id, query()]
    if (owner && request)
      changeCachesByPrefix(keyOf(owner, request), (page) => ({
        ...page,
        moments: apply(readMomentPage(page).moments),
      }))
  }
  followStoryChanges({ change, takesNew })
  return { ...list, change }
}
