/*
 * Closes the splash screen 16 ms after the picture has loaded, or 800 ms after hasPicture changes,
 * and reports which of the two triggered it. A loaded picture stops the fallback timer; if the
 * fallback was first, a later load still calls closeSplash but sends no second report.
 */
import { useTimeoutFn } from '@vueuse/core'
import { type Ref, watch } from 'vue'
import { takeFirstScreenTimes, trackFirstScreen } from '@/hooks/first-screen'
import { closeSplash } from '@/kit/app'
import { logger } from '@/kit/log'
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

/** Reports once how long the first picture took. */
function useReport() {
  let state: 'due' | 'running' | 'sent' = 'due'

  return async function report(trigger: 'image_load' | 'fallback'): Promise<void> {
    // Without consent the state stays 'due', so a later trigger can still report.
    if (!hasPrivacyConsent()) return logBlockedActionBeforeConsent('trackLaunchFirstScreenVisible')
    if (state !== 'due') return
    // Keeps the other trigger out while the times are awaited.
    state = 'running'
    try {
      const times = await takeFirstScreenTimes()
      if (!times) return
      // Set before tracking, so an error there can't lead to a second report.
      state = 'sent'
      log.info('first screen visible after', times.effectiveDuration)
      trackFirstScreen(times, 'launch', { trigger })
    } catch (error) {
      log.warn('first screen not reported:', error)
    } finally {
      // Missing times or an error while fetching them leave the report open to the other trigger.
      if (state === 'running') state = 'due'
    }
  }
}
