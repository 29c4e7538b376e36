import { KEY_DAY_CATEGORY_TYPE } from '@contract/key-days'
import { computed, ref, watch } from 'vue'
import { retries } from '@/kit/views/retry'
import { useUserStore } from '@/store/modules/user'
import { OWN_DATA } from '@/utils/inheritance'
import { readKeyDayCategoriesCache, writeKeyDayCategoriesCache } from '@/utils/key-day/cache'
import { fetchKeyDayCategories } from '@/utils/key-day/calls'
import type { KeyDayCategory } from '@/utils/key-day/records'

const BUILT_IN: number[] = [KEY_DAY_CATEGORY_TYPE.UPCOMING, KEY_DAY_CATEGORY_TYPE.PAST]

/** The categories of key days, first from the cache. An heir sees the owner's, which are never cached. */
export function useKeyDayCategories({ isInherit = false } = {}) {
  const user = useUserStore()
  const userId = () => String(user.userInfo?.id ?? '')
  const categories = ref<KeyDayCategory[]>(
    (isInherit ? undefined : readKeyDayCategoriesCache(userId())) ?? [],
  )
  /** Without those that every user has. */
  const ownCategories = computed(() => categories.value.filter(({ type }) => !BUILT_IN.includes(type)))
  const state = ref<'loading' | 'failed' | 'ended'>('loading')
  let latest = 0
  /** A failure leaves the categories as they are. Only the latest request changes them. */
  async function fetchCategories(): Promise<void> {
    const owner = userId()
    const request = ++latest
    if (state.value === 'failed') state.value = 'loading'
    const [, fetched] = await fetchKeyDayCategories({ isShowToast: false, ...(isInherit ? {} : OWN_DATA) })
    if (request === latest) state.value = fetched ? 'ended' : 'failed'
    if (!fetched || request !== latest || owner !== userId()) return
    categories.value = fetched
    if (!isInherit) writeKeyDayCategoriesCache(owner, fetched)
  }

  // The user's own come back with his lists; an heir has no lists before them.
  watch(retries, () => isInherit && state.value === 'failed' && void fetchCategories())

  return { categories, ownCategories, state, fetchCategories }
}
