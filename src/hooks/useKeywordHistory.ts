import type { SearchKeywordBiz } from '@contract/search'
import { shallowRef } from 'vue'
import {
  clearSearchKeywords,
  deleteSearchKeywords,
  fetchSearchKeywords,
  type SearchKeywordHistory,
} from '@/utils/search'

const MOST = 10

/** What the user has searched lately on one of the two search pages. */
export function useKeywordHistory(biz: SearchKeywordBiz) {
  const history = shallowRef<SearchKeywordHistory[]>([])

  async function loadHistory(): Promise<void> {
    const [, fresh] = await fetchSearchKeywords(biz)
    if (fresh) history.value = fresh.slice(0, MOST)
  }

  async function remove({ id }: SearchKeywordHistory): Promise<void> {
    const [error] = await deleteSearchKeywords([id])
    if (!error) history.value = history.value.filter((entry) => entry.id !== id)
  }

  async function clear(): Promise<void> {
    const [error] = await clearSearchKeywords(biz)
    if (!error) history.value = []
  }

  void loadHistory()
  return { history, loadHistory, remove, clear }
}
