import { computed, inject, type InjectionKey, onScopeDispose, provide, readonly, type Ref, ref } from 'vue'
import { logger } from '@/kit/log'

export type HomeTabKey = 'moment' | 'keyDay' | 'story' | 'user'

interface TabLifecycleCallbacks {
  onActivated?: () => void
  onDeactivated?: () => void
}

interface TabLifecycleContext {
  currentTab: Readonly<Ref<HomeTabKey>>
  listeners: Map<TabLifecycleCallbacks, HomeTabKey>
}

const TAB_LIFECYCLE: InjectionKey<TabLifecycleContext> = Symbol('tabLifecycle')
const log = logger('[useTabLifecycle]')

/** For the page that holds the panes. */
export function provideTabLifecycle(initialTab: HomeTabKey) {
  const currentTab = ref(initialTab)
  const listeners: TabLifecycleContext['listeners'] = new Map()
  provide(TAB_LIFECYCLE, { currentTab: readonly(currentTab), listeners })

  function tell(event: keyof TabLifecycleCallbacks): void {
    for (const [callbacks, tab] of [...listeners]) {
      if (tab !== currentTab.value) continue
      try {
        callbacks[event]?.()
      } catch (error) {
        log.error(`${event} error for tab "${tab}":`, error)
      }
    }
  }

  /** The old tab's panes hear of it first, then the new one's. */
  function switchTab(tab: HomeTabKey): void {
    if (tab === currentTab.value) return
    tell('onDeactivated')
    currentTab.value = tab
    tell('onActivated')
  }

  return { currentTab: readonly(currentTab), switchTab }
}

/**
 * For what stands in a pane. `onActivated` and `onDeactivated` are called at each switch to and from the tab, not
 * at the start. Outside the home page the tab always counts as active.
 */
export function useTabLifecycle(tab: HomeTabKey) {
  const context = inject(TAB_LIFECYCLE, undefined)
  const callbacks: TabLifecycleCallbacks = {}
  if (context) {
    context.listeners.set(callbacks, tab)
    onScopeDispose(() => context.listeners.delete(callbacks))
  } else {
    log.warn(
      'must be used within a component that calls provideTabLifecycle. ' +
        `Falling back to default behavior for tab "${tab}".`,
    )
  }
  return {
    isTabActive: computed(() => !context || context.currentTab.value === tab),
    onActivated: (callback: () => void) => void (callbacks.onActivated = callback),
    onDeactivated: (callback: () => void) => void (callbacks.onDeactivated = callback),
  }
}
