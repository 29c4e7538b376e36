import type { Touch, TouchHandlers } from '@/kit/touch'

/** In px. */
const MIN_SWIPE = 60

/**
 * For `v-touch`: a swipe chooses the tab beside the chosen one, except on a row that scrolls itself. The element needs
 * `touch-action: pan-y`, and so does each list in it.
 */
export const tabSwipe = <Tab>(
  tabs: readonly Tab[],
  chosen: () => Tab,
  choose: (tab: Tab) => void,
): TouchHandlers => ({
  end({ target, dx, dy }: Touch) {
    if (Math.abs(dx) < MIN_SWIPE || Math.abs(dx) < 2 * Math.abs(dy) || target.closest('[data-scrolls]'))
      return
    const next = tabs[tabs.indexOf(chosen()) + (dx < 0 ? 1 : -1)]
    if (next) choose(next)
  },
  // The finger scrolls, or closes the page.
  cancel() {},
})
