import { analytics } from '@/utils/analytics'
import { consumeHomePageLoadMetrics, type HomeLoadMetrics, setColdStartTime } from '@/utils/performance'
import { BiometricAuthBridge } from './use-biometric'

/** For one report: later calls return zeros. */
export async function takeFirstScreenTimes(): Promise<HomeLoadMetrics> {
  const { nativeStartedAt } = await BiometricAuthBridge.getStartupMetrics()
  setColdStartTime(nativeStartedAt)
  return consumeHomePageLoadMetrics()
}

export const firstScreenProperties = (times: HomeLoadMetrics, firstScreenPage: 'launch' | 'home') => ({
  jsRawDuration: times.totalDuration,
  coldStartLoadTime: times.coldStartEffectiveDuration,
  coldStartRawDuration: times.coldStartTotalDuration,
  excludedAuthDuration: times.excludedAuthDuration,
  hasBiometricAuth: times.excludedAuthDuration > 0,
  firstScreenPage,
})

/** Reports how long the first screen took, from the first script and from the start of the app. */
export function trackFirstScreen(times: HomeLoadMetrics, page: 'launch' | 'home', extra?: object): object {
  const common = {
    ...firstScreenProperties(times, page),
    jsLoadTime: times.effectiveDuration,
    coldStartVisible: true,
    ...extra,
  }
  const fromScript = {
    ...common,
    duration: times.effectiveDuration,
    loadTime: times.effectiveDuration,
    totalDuration: times.totalDuration,
    metricScope: 'js',
  }
  analytics.trackPerformance('techJsFirstScreenVisible', times.effectiveDuration, fromScript)
  if (times.totalStartedAt > 0) {
    const loadTime = times.coldStartEffectiveDuration
    const fromStart = { ...common, loadTime, metricScope: 'coldStart' }
    analytics.trackPerformance('techColdStartFirstScreenVisible', loadTime, fromStart)
  }
  return fromScript
}
