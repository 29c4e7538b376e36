import { nextTick, onScopeDispose, watch } from 'vue'
import { BiometricAuthBridge } from '@/hooks/use-biometric'
import { logger } from '@/kit/log'
import { analytics } from '@/utils/analytics'
import { consumeHomePageLoadMetrics, setColdStartTime, trackStartupPerformance } from '@/utils/performance'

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
  const { nativeStartedAt } = await BiometricAuthBridge.getStartupMetrics()
  setColdStartTime(nativeStartedAt)
  const times = consumeHomePageLoadMetrics()
  log.info(`Home page load time: ${times.effectiveDuration}ms`)
  if (times.startedAt <= 0) return analytics.trackPageView('home', 'pages/home/index')

  const loadTime = times.effectiveDuration
  const coldStart = {
    jsRawDuration: times.totalDuration,
    coldStartLoadTime: times.coldStartEffectiveDuration,
    coldStartRawDuration: times.coldStartTotalDuration,
    excludedAuthDuration: times.excludedAuthDuration,
    hasBiometricAuth: times.excludedAuthDuration > 0,
    firstScreenPage: 'home',
  }
  const visible = { ...coldStart, jsLoadTime: loadTime, coldStartVisible: true }
  const common = {
    ...visible,
    ...{ duration: loadTime, loadTime, totalDuration: times.totalDuration, metricScope: 'js' },
  }
  trackStartupPerformance('techHomeFirstScreen', loadTime, { ...coldStart, loadTime, firstCellReady: true })
  analytics.trackPerformance('techJsFirstScreenVisible', loadTime, common)
  if (times.totalStartedAt > 0) {
    const coldTime = times.coldStartEffectiveDuration
    const properties = { ...visible, loadTime: coldTime, metricScope: 'coldStart' }
    analytics.trackPerformance('techColdStartFirstScreenVisible', coldTime, properties)
  }
  analytics.trackPageView('home', 'pages/home/index', common)
}
