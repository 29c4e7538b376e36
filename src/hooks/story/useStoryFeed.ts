import type { MomentsRequest } from '@contract/moments'
import { usePagedList } from '@/hooks/list/usePagedList'
import { useUserStore } from '@/store/modules/user'
import { optional } from '@/utils/answers'
import { buildCacheScope, changeCachesByPrefix, readScopedCache, writeScopedCache } from '@/utils/cache-scope'
import { fetchMoments } from '@/utils/moment/calls'
import { type Moment, readMomentPage } from '@/utils/moment/records'
import { followStoryChanges } from '@/utils/moment/story-changes'

/** A list of stories. Its first page is stored, so that it stands at once, also without network. */
export function useStoryFeed(
  query: () => MomentsRequest | undefined,
  { takesNew = false, fullPage = 1 } = {},
) {
  const user = useUserStore()
  const keyOf = (userId: string, request: MomentsRequest) =>
    `varnelListMomentsSocial_${buildCacheScope(userId)}_${JSON.stringify(request)}` as const

  const list = usePagedList<Moment, { owner: string; request: MomentsRequest }>({
    fullPage,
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
