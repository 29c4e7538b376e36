import type { CreateKind } from '@/components/CustomTabBar/index.vue'
import type { HomeTabKey } from '@/hooks/useTabLifecycle'
import { guardedNavigateTo, type PageUrl, pageUrl } from '@/utils/navigation'
import type { Pane } from '../panes'

const slideIn = (url: PageUrl) =>
  guardedNavigateTo({ url, animationType: 'slide-in-bottom', animationDuration: 200 })

/** What the tab bar's add button leads to: a key day on its own tab, else a moment. */
export function useCreateFlow(panes: Partial<Record<HomeTabKey, Pane>>) {
  function createKeyDay() {
    const category = panes.keyDay?.getCurrentCategoryContext?.()
    const isPrivate = panes.keyDay?.getIsPrivateMode?.() ? 1 : 0
    slideIn(pageUrl('pages/keyday-v3/create/index', { ...category, isPrivate }))
  }

  function openMomentEditor(tab: HomeTabKey, entryMode: CreateKind) {
    const isStory = tab === 'story'
    const tagId = isStory ? undefined : panes.moment?.getCurrentCategoryId?.()
    const tabName = isStory ? 'story' : 'moment'
    slideIn(pageUrl('pages/moment-editor/index', { tab: tabName, entryMode, initialHasMedia: 0, tagId }))
  }

  /** How a moment begins. Camera and album join with their pickers. */
  const beginnings: Partial<Record<CreateKind, (tab: HomeTabKey) => void>> = {
    text: (tab) => openMomentEditor(tab, 'text'),
  }

  return function startCreateFlow(tab: HomeTabKey, kind: CreateKind = 'text') {
    if (tab === 'keyDay') createKeyDay()
    else beginnings[kind]?.(tab)
  }
}
