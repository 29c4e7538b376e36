import { analytics } from '@/utils/analytics'
import { BiometricAuthBridge } from './use-biometric'

/** The time to the first usable screen, without the time for unlocking. These are `performance.now()` times. */
let startedAt = 0
let authEnteredAt = 0
let authDuration = 0

export function startHomeLoadMarks(): void {
  startedAt = performance.now()
  authEnteredAt = authDuration = 0
}

export function markAuthEntered(): void {
  authEnteredAt ||= performance.now()
  startedAt ||= authEnteredAt
}

export function closeAuthInterval(): void {
  if (authEnteredAt) authDuration += performance.now() - authEnteredAt
  authEnteredAt = 0
}

export const clearAuthEntered = (): void => void (authEnteredAt = 0)

/** In ms, for one report. Undefined if there is nothing to report. */
export async function takeFirstScreenTimes() {
  if (!startedAt) return undefined
  const now = Date.now()
  const totalDuration = Math.round(performance.now() - startedAt)
  const excludedAuthDuration = Math.round(authDuration)
  startedAt = authEnteredAt = authDuration = 0
  const { nativeStartedAt } = await BiometricAuthBridge.getStartupMetrics()
  const coldStartTotalDuration = nativeStartedAt && Math.max(now - nativeStartedAt, 0)
  const withoutAuth = (duration: number) => Math.max(duration - excludedAuthDuration, 0)
  return {
    totalDuration,
    excludedAuthDuration,
    effectiveDuration: withoutAuth(totalDuration),
    coldStartTotalDuration,
    coldStartEffectiveDuration: withoutAuth(coldStartTotalDuration),
  }
}
type FirstScreenTimes = NonNullable<Awaited<ReturnType<typeof takeFirstScreenTimes>>>

export const firstScreenProperties = (times: FirstScreenTimes, firstScreenPage: 'launch' | 'home') => ({
  jsRawDuration: times.totalDuration,
  coldStartLoadTime: times.coldStartEffectiveDuration,
  coldStartRawDuration: times.coldStartTotalDuration,
  excludedAuthDuration: times.excludedAuthDuration,
  hasBiometricAuth: times.excludedAuthDuration > 0,
  firstScreenPage,
})

/** Reports how long the first screen took, from the first script and from the start of the app. */
export function trackFirstScreen(times: FirstScreenTimes, page: 'launch' | 'home', extra?: object): object {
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
  if (times.coldStartTotalDuration) {
    const loadTime = times.coldStartEffectiveDuration
    const fromStart = { ...common, loadTime, metricScope: 'coldStart' }
    analytics.trackPerformance('techColdStartFirstScreenVisible', loadTime, fromStart)
  }
  return fromScript
}
