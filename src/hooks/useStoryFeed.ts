import type { MomentsRequest } from '@contract/moments'
import { usePagedList } from '@/hooks/list/usePagedList'
import { useUserStore } from '@/store/modules/user'
import { optional } from '@/utils/answers'
import { buildCacheScope, readScopedCache, writeScopedCache } from '@/utils/cache-scope'
import { fetchMoments } from '@/utils/moment/calls'
import { type Moment, readMomentPage } from '@/utils/moment/records'
import { followStoryChanges } from '@/utils/moment/story-changes'

const FULL_PAGE = 10

/** A list of stories. Its first page is stored, so that it stands at once, also without network. */
export function useStoryFeed(query: () => MomentsRequest | undefined, { takesNew = false } = {}) {
  const user = useUserStore()
  const keyOf = (userId: string, request: MomentsRequest) =>
    `varnelListMomentsSocial_${buildCacheScope(userId)}_${JSON.stringify(request)}` as const

  const list = usePagedList<Moment, { owner: string; request: MomentsRequest }>({
    fullPage: FULL_PAGE,
    query() {
      const [owner, request] = [user.userInfo?.id, query()]
      return owner && request ? { owner, request } : undefined
    },
    readCache({ cursor, query: { owner, request } }) {
      const stored = cursor ? undefined : readScopedCache(keyOf(owner, request), owner)
      const page = optional(readMomentPage)(stored)
      return page && { items: page.moments, next: page.next_cursor }
    },
    async fetch({ cursor, query: { owner, request }, signal }) {
      const [, page] = await fetchMoments({ ...request, cursor }, { signal, isShowToast: false })
      if (!cursor) writeScopedCache(keyOf(owner, request), owner, page)
      return page && { items: page.moments, next: page.next_cursor }
    },
  })
  followStoryChanges({ change: list.change, takesNew })
  return list
}
