import { useTimeoutFn } from '@vueuse/core'
import { type Ref, watch } from 'vue'
import { BiometricAuthBridge } from '@/hooks/use-biometric'
import { closeSplash } from '@/kit/app'
import { logger } from '@/kit/log'
import { consumeHomePageLoadMetrics, setColdStartTime } from '@/utils/performance'
import { hasPrivacyConsent, logBlockedActionBeforeConsent } from '@/utils/privacy-consent'

const SPLASH_TIMEOUT = 800
const ONE_FRAME = 16
const log = logger('[Privacy][Launch]')

/** Closes the splash screen when the page's picture has loaded, or after a timeout. */
export function useFirstScreen(hasPicture: Ref<boolean>) {
  const report = useReport()
  const afterPaint = useTimeoutFn(closeSplash, ONE_FRAME, { immediate: false })
  const fallback = useTimeoutFn(
    () => {
      closeSplash()
      void report('fallback')
    },
    SPLASH_TIMEOUT,
    { immediate: false },
  )
  watch(hasPicture, () => fallback.start())

  return function pictureLoaded(): void {
    fallback.stop()
    afterPaint.start()
    void report('image_load')
  }
}

/** Reports once how long the first picture took. Analytics loads only then. */
function useReport() {
  let state: 'due' | 'running' | 'sent' = 'due'

  return async function report(trigger: 'image_load' | 'fallback'): Promise<void> {
    if (!hasPrivacyConsent()) return logBlockedActionBeforeConsent('trackLaunchFirstScreenVisible')
    if (state !== 'due') return
    state = 'running'
    try {
      const { nativeStartedAt } = await BiometricAuthBridge.getStartupMetrics()
      setColdStartTime(nativeStartedAt)
      const times = consumeHomePageLoadMetrics()
      if (times.startedAt <= 0) return
      state = 'sent'
      log.info('first screen visible after', times.effectiveDuration)

      const { analytics } = await import('@/utils/analytics')
      const common = {
        jsLoadTime: times.effectiveDuration,
        jsRawDuration: times.totalDuration,
        coldStartLoadTime: times.coldStartEffectiveDuration,
        coldStartRawDuration: times.coldStartTotalDuration,
        excludedAuthDuration: times.excludedAuthDuration,
        hasBiometricAuth: times.excludedAuthDuration > 0,
        firstScreenPage: 'launch',
        coldStartVisible: true,
        trigger,
      }
      analytics.trackPerformance('techJsFirstScreenVisible', times.effectiveDuration, {
        ...common,
        loadTime: times.effectiveDuration,
        totalDuration: times.totalDuration,
        metricScope: 'js',
      })
      if (times.totalStartedAt <= 0) return
      analytics.trackPerformance('techColdStartFirstScreenVisible', times.coldStartEffectiveDuration, {
        ...common,
        loadTime: times.coldStartEffectiveDuration,
        metricScope: 'coldStart',
      })
    } catch (error) {
      log.warn('first screen not reported:', error)
    } finally {
      if (state === 'running') state = 'due'
    }
  }
}
