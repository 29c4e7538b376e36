import { ref } from 'vue'
import { useUserStore } from '@/store/modules/user'
import {
  clearKeyDayListCaches,
  readKeyDayCategoriesCache,
  writeKeyDayCategoriesCache,
} from '@/utils/key-day/cache'
import {
  deleteKeyDayCategory,
  fetchKeyDayCategories,
  saveKeyDayCategory,
  sortKeyDayCategories,
} from '@/utils/key-day/calls'
import type { KeyDayCategory } from '@/utils/key-day/records'
import type { RequestResult } from '@/utils/request'

/** The user's categories of key days, first from the cache. An heir sees the owner's, which are never cached. */
export function useKeyDayCategories({ isInherit = false } = {}) {
  const user = useUserStore()
  const userId = () => String(user.userInfo?.id ?? '')
  const categories = ref<KeyDayCategory[]>(
    (isInherit ? undefined : readKeyDayCategoriesCache(userId())) ?? [],
  )
  const loading = ref(false)
  let latest = 0

  /** A failure leaves the categories as they are. Only the latest request changes them. */
  async function fetchCategories(): Promise<RequestResult<KeyDayCategory[]>> {
    const owner = userId()
    const request = ++latest
    loading.value = true
    const result = await fetchKeyDayCategories({ isShowToast: false })
    if (request !== latest || owner !== userId()) return result
    loading.value = false
    if (result[1]) {
      categories.value = result[1]
      if (!isInherit) writeKeyDayCategoriesCache(owner, result[1])
    }
    return result
  }

  async function change(saved: Promise<RequestResult>): Promise<RequestResult> {
    const result = await saved
    if (!result[0]) {
      clearKeyDayListCaches(userId())
      await fetchCategories()
    }
    return result
  }

  async function dragSortCategories(ids: string[]): Promise<RequestResult> {
    const result = await sortKeyDayCategories(ids)
    if (result[0]) return result
    latest++
    loading.value = false
    const sorted = ids.flatMap((id) => categories.value.find((category) => category.id === id) ?? [])
    const others = categories.value.filter(({ id }) => !ids.includes(id))
    categories.value = [...sorted, ...others]
    writeKeyDayCategoriesCache(userId(), categories.value)
    clearKeyDayListCaches(userId())
    return result
  }

  return {
    categories,
    loading,
    fetchCategories,
    createCategory: (name: string) => change(saveKeyDayCategory(name)),
    updateCategory: (id: string, name: string) => change(saveKeyDayCategory(name, id)),
    deleteCategory: (id: string) => change(deleteKeyDayCategory(id)),
    dragSortCategories,
  }
}
