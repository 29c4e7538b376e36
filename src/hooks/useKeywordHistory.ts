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
const MOVE_PAUSE = 300

/** What the user has searched lately on one of the two search pages. */
export function useKeywordHistory(biz: SearchKeywordBiz) {
  const history = shallowRef<SearchKeywordHistory[]>([])

  async function loadHistory(): Promise<void> {
    const [, fresh] = await fetchSearchKeywords(biz)
    if (fresh) history.value = fresh.slice(0, MOST)
  }

  let movedAt = -MOVE_PAUSE
  const removing = new Set<string>()

  async function remove({ id }: SearchKeywordHistory): Promise<void> {
    // After a removal the next word slides under the finger of a double tap.
    if (removing.has(id) || performance.now() - movedAt < MOVE_PAUSE) return
    removing.add(id)
    const [error] = await deleteSearchKeywords([id])
    removing.delete(id)
    if (error) return
    history.value = history.value.filter((entry) => entry.id !== id)
    movedAt = performance.now()
  }

  async function clear(): Promise<void> {
    const [error] = await clearSearchKeywords(biz)
    if (!error) history.value = []
  }

  void loadHistory()
  return { history, loadHistory, remove, clear }
}
