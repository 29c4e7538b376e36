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

/** Called by the page that contains the tabs. */
export function provideTabLifecycle(initialTab: HomeTabKey) {
  const currentTab = ref(initialTab)
  const listeners: TabLifecycleContext['listeners'] = new Map()
  provide(TAB_LIFECYCLE, { currentTab: readonly(currentTab), listeners })

  function notify(event: keyof TabLifecycleCallbacks): void {
    for (const [callbacks, tab] of [...listeners]) {
      if (tab !== currentTab.value) continue
      try {
        callbacks[event]?.()
      } catch (error) {
        log.error(`${event} error for tab "${tab}":`, error)
      }
    }
  }

  /** Calls the callbacks of the old tab, then those of the new one. */
  function switchTab(tab: HomeTabKey): void {
    if (tab === currentTab.value) return
    notify('onDeactivated')
    currentTab.value = tab
    notify('onActivated')
  }

  return { currentTab: readonly(currentTab), switchTab }
}

/**
 * For components inside a tab. `onActivated` and `onDeactivated` are called at each switch to and from the tab, not
 * at the start. Outside the home page the tab is always active.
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
