import type { Component } from 'vue'
import type { HomeTabKey } from '@/hooks/useTabLifecycle'
import { runWhileIdle } from '@/kit/pause'

/** Functions that a tab can expose for the home page. */
export interface Pane {
  /** Called after every change to the tab. */
  resetRefreshState?: () => void | Promise<void>
  refreshProfileInfo?: () => unknown
  /** The tag for a new moment. */
  getCurrentCategoryId?: () => string
  getCurrentCategoryContext?: () => { categoryId?: string; categorySource?: string }
  getIsPrivateMode?: () => boolean
}

type LoadComponent = () => Promise<{ default: Component }>

/** The content of each tab, loaded at its first visit. */
const PANES: Record<HomeTabKey, LoadComponent> = {
  moment: () => import('./components/moment/index.vue'),
  keyDay: () => import('./components/key-day-v3/index.vue'),
  story: () => import('./components/storyFeed/index.vue'),
  user: () => import('@/pages/user'),
}

export const loadPane = async (tab: HomeTabKey): Promise<Component> => (await PANES[tab]()).default

/** Loads their code while the phone is idle. What fails loads at the first visit. */
export const preloadPanes = (): Promise<void> => runWhileIdle(Object.values(PANES))
