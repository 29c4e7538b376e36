import { onAppHide } from './app'
import { controlledAsync, KitFailure } from './controls'
import { showScreen } from './screens'
import { platform } from './system'

type BiometricMode = 'facial' | 'fingerPrint'

const CANCELLED = -2
const LOCKED = 90010
const LOCK_DURATION = 30_000
let lockedUntil = 0

/**
 * The platform's own biometrics. Browsers have no sensor: a dialog asks the tester for the result. Production builds
 * without a phone's shell have none.
 */
export const biometrics = {
  CANCELLED,
  support: controlledAsync('biometrics.support', async (): Promise<BiometricMode[]> => {
    if (!__STAND_INS__) return []
    return platform() === 'ios' ? ['facial'] : ['fingerPrint']
  }),
  enrolled: controlledAsync('biometrics.enrolled', async (mode: BiometricMode): Promise<boolean> =>
    (await biometrics.support()).includes(mode),
  ),
  /** Fails with a code: cancelled -2, locked 90010, not enrolled 90011. */
  authenticate: controlledAsync(
    'biometrics.authenticate',
    async ({
      modes,
      prompt,
    }: {
      modes: BiometricMode[]
      challenge: string
      prompt: string
    }): Promise<void> => {
      if (!__STAND_INS__) throw new KitFailure('authenticate:fail not available')
      if (performance.now() < lockedUntil) throw new KitFailure('尝试次数过多，请稍后再试', LOCKED)
      // Phones close the prompt when the user leaves the app.
      const leaving = new AbortController()
      const stopListening = onAppHide(() => leaving.abort())
      const result = await showScreen<'match' | 'locked'>(
        () => import('./screens/BiometricScreen.vue'),
        { mode: modes[0], prompt },
        leaving.signal,
      ).finally(stopListening)
      if (result === 'match') return
      if (result !== 'locked') throw new KitFailure('authenticate:fail cancel', CANCELLED)
      lockedUntil = performance.now() + LOCK_DURATION
      throw new KitFailure('尝试次数过多，请稍后再试', LOCKED)
    },
  ),
}

declare global {
  /** Whether this build simulates what only a phone has, such as a fingerprint sensor; false in production. */
  const __STAND_INS__: boolean
}
