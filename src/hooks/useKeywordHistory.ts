import type { SearchKeywordBiz } from '@contract/search'
import { shallowRef } from 'vue'
import {
  clearSearchKeywords,
  deleteSearchKeywords,
  fetchSearchKeywords,
  type SearchKeywordHistory,
} from '@/utils/search'

const MOST = 10
/** In ms. */
const REMOVE_PAUSE = 400

/** What the user has searched lately on one of the two search pages. */
export function useKeywordHistory(biz: SearchKeywordBiz) {
  const history = shallowRef<SearchKeywordHistory[]>([])

  async function loadHistory(): Promise<void> {
    const [, fresh] = await fetchSearchKeywords(biz)
    if (fresh) history.value = fresh.slice(0, MOST)
  }

  let removedAt = -REMOVE_PAUSE

  async function remove({ id }: SearchKeywordHistory): Promise<void> {
    // The next word slides under the finger of a double tap.
    if (performance.now() - removedAt < REMOVE_PAUSE) return
    removedAt = performance.now()
    const [error] = await deleteSearchKeywords([id])
    if (!error) history.value = history.value.filter((entry) => entry.id !== id)
    removedAt = performance.now()
  }

  async function clear(): Promise<void> {
    const [error] = await clearSearchKeywords(biz)
    if (!error) history.value = []
  }

  void loadHistory()
  return { history, loadHistory, remove, clear }
}
