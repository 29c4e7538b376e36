import { type Component, markRaw, nextTick, ref, shallowReactive } from 'vue'
import { type HomeTabKey, provideTabLifecycle } from '@/hooks/useTabLifecycle'
import { untilPainted } from '@/kit/pause'
import { analytics } from '@/utils/analytics'
import { loadPane, type Pane } from '../panes'

/**
 * The tabs of the home page. A tab is created at its first visit, then hidden and shown. A change is visible at once;
 * a new tab is created in the next frame. The newest of overlapping changes wins.
 */
export function useHomeTabs(load = loadPane) {
  const switchTab = provideTabLifecycle('moment')
  const shownTab = ref<HomeTabKey>('moment')
  const components = shallowReactive<Partial<Record<HomeTabKey, Component>>>({})
  const panes: Partial<Record<HomeTabKey, Pane>> = {}
  let latestChange = 0

  async function switchHomeTab(tab: HomeTabKey): Promise<void> {
    const startedAt = performance.now()
    const report = (details: object) =>
      analytics.trackPerformance(`tabSwitch ${tab}`, Math.round(performance.now() - startedAt), {
        tab,
        ...details,
      })
    if (tab === shownTab.value && (tab === 'story' || tab === 'user')) return report({ skipped: true })

    const change = ++latestChange
    shownTab.value = tab
    if (!components[tab]) {
      await untilPainted()
      const component = await load(tab)
      // The user has gone on: a tab that is created now would take itself for shown.
      if (change !== latestChange) return
      components[tab] = markRaw(component)
    }
    await nextTick()
    if (change !== latestChange) return
    switchTab(tab)
    await nextTick()
    await panes[tab]?.resetRefreshState?.()
    void panes[tab]?.refreshProfileInfo?.()
    await untilPainted()
    report({ switchTime: Math.round(performance.now() - startedAt) })
  }

  void load('moment').then((component) => (components.moment ??= markRaw(component)))
  return { shownTab, components, panes, switchHomeTab }
}
