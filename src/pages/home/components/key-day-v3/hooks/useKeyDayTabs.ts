import { computed, ref, watch } from 'vue'
import { useKeyDayCategories } from '@/hooks/key-day/useKeyDayCategories'
import { storage } from '@/kit/storage'
import { ALL_KEY_DAYS, PAST_KEY_DAYS, timeDirectionOf, UPCOMING_KEY_DAYS } from '@/utils/key-day/calls'

export const TIME_TABS = [
  { id: UPCOMING_KEY_DAYS, name: '将至' },
  { id: PAST_KEY_DAYS, name: '往昔' },
]
const LAST_TAB_KEY = 'key_day_v3_last_tab'
/** An heir gets his own "all" from the service. */
const INHERITED_ALL = '0'

/**
 * The categories, and the chosen list. "全部" is no list of its own: it shows what is to come or what has passed,
 * whichever was chosen last.
 */
export function useKeyDayTabs(isInherit: boolean) {
  const { categories, ownCategories, state, fetchCategories } = useKeyDayCategories({ isInherit })
  const stored = isInherit ? '' : storage.get(LAST_TAB_KEY)
  /** Of a former user, or deleted since, a category may be unknown. */
  const isKnown = timeDirectionOf(stored) || ownCategories.value.some(({ id }) => id === stored)
  const lastTab = ref(isKnown ? stored : '')
  const timeTab = computed(() => (timeDirectionOf(lastTab.value) ? lastTab.value : UPCOMING_KEY_DAYS))

  const tabs = computed(() => {
    if (isInherit)
      return categories.value.map(({ id, name }) =>
        id === INHERITED_ALL ? { id: ALL_KEY_DAYS, name: '全部' } : { id, name },
      )
    return [{ id: ALL_KEY_DAYS, name: '全部' }, ...ownCategories.value]
  })

  /** A category or one of `TIME_TABS`; '' until an heir's categories are known. */
  const chosen = ref(isInherit ? '' : lastTab.value || UPCOMING_KEY_DAYS)
  const chosenTab = computed(() => (timeDirectionOf(chosen.value) ? ALL_KEY_DAYS : chosen.value))

  function choose(id: string): void {
    chosen.value = id === ALL_KEY_DAYS ? timeTab.value : id
    lastTab.value = chosen.value
    if (!isInherit) storage.set(LAST_TAB_KEY, chosen.value)
  }

  // A category can be deleted, here or on another phone.
  watch(tabs, () => {
    const isKnown = tabs.value.some(({ id }) => id === chosenTab.value)
    if (!isKnown && tabs.value[0]) choose(tabs.value[0].id)
  })

  return { ownCategories, state, fetchCategories, tabs, chosen, chosenTab, choose }
}
