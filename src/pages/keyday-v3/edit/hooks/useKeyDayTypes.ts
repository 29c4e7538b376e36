import type { KeyDayType } from '@contract/key-days'
import { ref, watch } from 'vue'
import { retries } from '@/kit/views/retry'
import { fetchKeyDayTypes } from '@/utils/key-day/calls'

export interface KeyDayTypeName {
  id: KeyDayType
  name: string
}

/** The service's last answer, the same for all users: the next page shows it at once. */
let known: KeyDayTypeName[] = []

/** The kinds of key days that the service offers; the first one is the default. */
export function useKeyDayTypes(preselect: (type: KeyDayType) => void) {
  const types = ref(known)
  const hasFailed = ref(false)

  async function loadTypes(): Promise<void> {
    hasFailed.value = false
    const [, answer] = await fetchKeyDayTypes({ isShowToast: false })
    if (answer) types.value = known = answer as KeyDayTypeName[]
    hasFailed.value = !types.value.length
    if (types.value[0]) preselect(types.value[0].id)
  }

  watch(retries, () => hasFailed.value && void loadTypes())

  return { types, hasFailed, loadTypes }
}
