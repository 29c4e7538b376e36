import { type Component, h } from 'vue'
import EmptyMinimalState from '@/components/list/EmptyMinimalState.vue'
import type { HomeTabKey } from '@/hooks/useTabLifecycle'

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

const files = import.meta.glob<Component>(['./components/*/index.vue', '../user/index.vue'], {
  import: 'default',
})

/** The file of each tab, and the text shown while the file doesn't exist. */
const PANES: Record<HomeTabKey, [file: string, text: string]> = {
  moment: ['./components/moment/index.vue', '记下你的故事，让回忆不被淡忘'],
  keyDay: ['./components/key-day-v3/index.vue', '重要的日子，不该被时间遗忘'],
  story: ['./components/storyFeed/index.vue', '暂无动态～'],
  user: ['../user/index.vue', '暂无内容'],
}

export async function loadPane(tab: HomeTabKey): Promise<Component> {
  const [file, text] = PANES[tab]
  return (await files[file]?.()) ?? (() => h(EmptyMinimalState, { text }))
}
