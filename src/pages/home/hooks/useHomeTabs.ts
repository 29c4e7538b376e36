import { type Component, markRaw, nextTick, ref, shallowReactive } from 'vue'
import { type HomeTabKey, provideTabLifecycle } from '@/hooks/useTabLifecycle'
import { analytics } from '@/utils/analytics'
import { loadPane, type Pane } from '../panes'

const painted = () => new Promise<void>((resolve) => requestAnimationFrame(() => setTimeout(resolve)))

/**
 * The panes of the home page: built on the first visit, then hidden and shown. A switch shows at once; the pane
 * is built in the next frame and hears of it when it is there. Of switches that overlap the newest wins.
 */
export function useHomeTabs(load = loadPane) {
  const { switchTab } = provideTabLifecycle('moment')
  const shownTab = ref<HomeTabKey>('moment')
  const components = shallowReactive<Partial<Record<HomeTabKey, Component>>>({})
  const panes: Partial<Record<HomeTabKey, Pane>> = {}
  let latest = 0

  async function build(tab: HomeTabKey): Promise<void> {
    const component = await load(tab)
    components[tab] ??= markRaw(component)
  }

  async function switchHomeTab(tab: HomeTabKey): Promise<void> {
    const startedAt = Date.now()
    const report = (outcome: object) =>
      analytics.trackPerformance(`tabSwitch ${tab}`, Date.now() - startedAt, { tab, ...outcome })
    if (tab === shownTab.value && (tab === 'story' || tab === 'user')) return report({ skipped: true })

    const turn = ++latest
    shownTab.value = tab
    if (!components[tab]) {
      await painted()
      await build(tab)
    }
    await nextTick()
    if (turn !== latest) return
    switchTab(tab)
    await nextTick()
    await panes[tab]?.resetRefreshState?.()
    void panes[tab]?.refreshProfileInfo?.()
    await painted()
    report({ switchTime: Date.now() - startedAt })
  }

  void build('moment')
  return { shownTab, components, panes, switchHomeTab }
}
