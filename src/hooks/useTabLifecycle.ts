import { computed, inject, nextTick, provide, readonly, ref, watch, type InjectionKey, type Ref } from 'vue'
import { shielded } from '@/kit/errors'
import { logger } from '@/kit/log'

export type HomeTabKey = 'moment' | 'keyDay' | 'story' | 'user'

const CURRENT_TAB: InjectionKey<Readonly<Ref<HomeTabKey>>> = Symbol('current tab')
const log = logger('[useTabLifecycle]')

/** For the page that holds the panes. */
export function provideTabLifecycle(initialTab: HomeTabKey) {
  const currentTab = ref(initialTab)
  provide(CURRENT_TAB, readonly(currentTab))
  return {
    currentTab: readonly(currentTab),
    /** Ends when the panes have heard of it. */
    switchTab(tab: HomeTabKey): Promise<void> {
      currentTab.value = tab
      return nextTick()
    },
  }
}

/**
 * For what stands in a pane. `onActivated` and `onDeactivated` are called at each switch to and from the tab, not
 * at the start. Outside the home page the tab always counts as active.
 */
export function useTabLifecycle(tab: HomeTabKey) {
  const currentTab = inject(CURRENT_TAB, undefined)
  if (!currentTab) log.warn(`no tabs around "${tab}": it counts as active`)
  const isTabActive = computed(() => !currentTab || currentTab.value === tab)
  const whenActive = (wanted: boolean) => (callback: () => void) => {
    watch(isTabActive, (isActive) => {
      if (isActive === wanted) shielded(callback)
    })
  }
  return { isTabActive, onActivated: whenActive(true), onDeactivated: whenActive(false) }
}
