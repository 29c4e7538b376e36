import { whenever } from '@vueuse/core'
import { computed, ref } from 'vue'
import type { PagedList } from './usePagedList'

/**
 * The same list, with placeholders until `isTopKnown`: what stands above the rows would push them down when it arrives.
 * Both load at the same time.
 */
export function afterTop<Item>(list: PagedList<Item>, isTopKnown: () => boolean): PagedList<Item> {
  const isShown = ref(false)
  whenever(isTopKnown, () => (isShown.value = true), { immediate: true, once: true })
  /** A list that hasn't begun must look so, or nothing loads it. */
  const hasBegun = () => list.items.value.length > 0 || list.state.value !== 'ready'
  const isHeld = computed(() => !isShown.value && hasBegun())
  return {
    ...list,
    items: computed(() => (isHeld.value ? [] : list.items.value)),
    state: computed(() => (isHeld.value ? 'loading' : list.state.value)),
  }
}
