import { until } from '@vueuse/core'
import { nextTick } from 'vue'
import { pause } from '@/kit/pause'
import { analytics } from '@/utils/analytics'
import { onPageLoad } from '@/utils/navigation'
import type { MomentForm } from './useMomentForm'

const ROUTE = 'pages/moment-editor/index'
/** The page is drawn by then, in ms. */
const DRAWING_TIME = 100

/** Reports how long the editor took to open. */
export function useLoadReport({ loadState }: MomentForm) {
  onPageLoad(ROUTE, async ({ id, entryMode = 'text' }) => {
    const mark = analytics.startPerformance('techPageLoadMomentEditor', { isEdit: Boolean(id), entryMode })
    const state = await until(loadState).not.toBe('loading')
    await nextTick()
    await pause(DRAWING_TIME)
    analytics.endPerformance(mark, { success: state === 'ready' })
    analytics.trackPageView('momentEditor', ROUTE)
  })
}
