import type { CreateKind } from '@/components/CustomTabBar/index.vue'
import type { HomeTabKey } from '@/hooks/useTabLifecycle'
import { guardedNavigateTo, type PageUrl, pageUrl } from '@/utils/navigation'
import type { Pane } from '../panes'

const slideIn = (url: PageUrl) =>
  guardedNavigateTo({ url, animationType: 'slide-in-bottom', animationDuration: 200 })

/** What the add button of the tab bar opens: a new key day on the key-day tab, otherwise a new moment. */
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

  /** Opens the editor for each kind of moment. Camera and album are added with their pickers. */
  const openEditor: Partial<Record<CreateKind, (tab: HomeTabKey) => void>> = {
    text: (tab) => openMomentEditor(tab, 'text'),
  }

  return function startCreateFlow(tab: HomeTabKey, kind: CreateKind = 'text') {
    if (tab === 'keyDay') createKeyDay()
    else openEditor[kind]?.(tab)
  }
}
