import { inject, type InjectionKey, onScopeDispose, provide, readonly, ref } from 'vue'
import { logger } from '@/kit/log'

export type HomeTabKey = 'moment' | 'keyDay' | 'story' | 'user'

interface TabLifecycleCallbacks {
  onActivated?: () => void
  onDeactivated?: () => void
}
type TabListeners = Map<TabLifecycleCallbacks, HomeTabKey>

const TAB_LISTENERS: InjectionKey<TabListeners> = Symbol('tabListeners')
const log = logger('[useTabLifecycle]')

/** For the page that contains the tabs. Returns the function that switches between them. */
export function provideTabLifecycle(initialTab: HomeTabKey) {
  let currentTab = initialTab
  const listeners: TabListeners = new Map()
  provide(TAB_LISTENERS, listeners)

  function notify(event: keyof TabLifecycleCallbacks): void {
    for (const [callbacks, tab] of [...listeners]) {
      if (tab !== currentTab) continue
      try {
        callbacks[event]?.()
      } catch (error) {
        log.error(`${event} error for tab "${tab}":`, error)
      }
    }
  }

  /** Calls the callbacks of the old tab, then those of the new one. */
  return function switchTab(tab: HomeTabKey): void {
    if (tab === currentTab) return
    notify('onDeactivated')
    currentTab = tab
    notify('onActivated')
  }
}

/**
 * For components inside a tab. `onActivated` and `onDeactivated` are called at each switch to and from the tab, not
 * at the start, and never outside the home page.
 */
export function useTabLifecycle(tab: HomeTabKey) {
  const listeners = inject(TAB_LISTENERS, undefined)
  const isShown = ref(true)
  const callbacks: TabLifecycleCallbacks = {}
  const listen = (event: keyof TabLifecycleCallbacks, isShownThen: boolean, callback?: () => void) => {
    callbacks[event] = () => {
      isShown.value = isShownThen
      callback?.()
    }
  }
  listen('onActivated', true)
  listen('onDeactivated', false)
  listeners?.set(callbacks, tab)
  onScopeDispose(() => listeners?.delete(callbacks))
  return {
    isShown: readonly(isShown),
    onActivated: (callback: () => void) => listen('onActivated', true, callback),
    onDeactivated: (callback: () => void) => listen('onDeactivated', false, callback),
  }
}
