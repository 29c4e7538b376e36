import { nextTick, onScopeDispose, watch } from 'vue'
import { firstScreenProperties, takeFirstScreenTimes, trackFirstScreen } from '@/hooks/first-screen'
import { logger } from '@/kit/log'
import { analytics } from '@/utils/analytics'

const ONE_FRAME = 16
const log = logger('[Performance]')

/** Reports once how long the first moments took. */
export function useMomentAnalytics(isResolved: () => boolean) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = watch(
    isResolved,
    async (isReady) => {
      if (!isReady) return
      await nextTick()
      stop()
      timer = setTimeout(report, ONE_FRAME)
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(timer))
}

async function report(): Promise<void> {
  const times = await takeFirstScreenTimes()
  if (!times) return analytics.trackPageView('home', 'pages/home/index')
  const loadTime = times.effectiveDuration
  log.info(`Home page load time: ${loadTime}ms`)
  const properties = { ...firstScreenProperties(times, 'home'), loadTime, firstCellReady: true }
  analytics.trackPerformance('techHomeFirstScreen', loadTime, properties)
  analytics.trackPageView('home', 'pages/home/index', trackFirstScreen(times, 'home'))
}
