import { whenever } from '@vueuse/core'
import { computed, ref } from 'vue'
import type { PagedList } from './usePagedList'

/** Rows that have arrived wait this long for what stands above them, in ms. */
const MAX_WAIT = 1000

/**
 * The same list, with placeholders until `isTopKnown`: what stands above the rows would push them down when it arrives.
 * Both load at the same time, also when both begin anew. If the top is late, the rows come first.
 */
export function afterTop<Item>(list: PagedList<Item>, isTopKnown: () => boolean): PagedList<Item> {
  const isShown = ref(false)
  const show = () => (isShown.value = true)
  whenever(isTopKnown, show, { immediate: true })
  /** A list that hasn't begun must look so, or nothing loads it. */
  const hasBegun = () => list.items.value.length > 0 || list.state.value !== 'ready'
  const hasArrived = () => hasBegun() && list.state.value !== 'loading'
  whenever(
    hasArrived,
    (_, __, onChange) => {
      const timer = setTimeout(show, MAX_WAIT)
      onChange(() => clearTimeout(timer))
    },
    { immediate: true },
  )
  whenever(
    () => !hasBegun() && !isTopKnown(),
    () => (isShown.value = false),
  )
  const isHeld = computed(() => !isShown.value && hasBegun())
  return {
    ...list,
    items: computed(() => (isHeld.value ? [] : list.items.value)),
    state: computed(() => (isHeld.value ? 'loading' : list.state.value)),
  }
}
