import { controlledAsync, KitFailure } from './controls'
import { showScreen } from './screens'
import { platform } from './system'

export type BiometricMode = 'facial' | 'fingerPrint'

const CANCELLED = -2
const LOCKED = 90010
const LOCK_TIME = 30_000
let lockedUntil = 0

/**
 * The platform's own biometrics. A browser cannot look at a finger, so the tester says what the sensor saw; outside
 * builds for development and tests there are none.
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
      const seen = await showScreen<'match' | 'locked'>(() => import('./screens/BiometricScreen.vue'), {
        mode: modes[0],
        prompt,
      })
      if (seen === 'match') return
      if (seen !== 'locked') throw new KitFailure('authenticate:fail cancel', CANCELLED)
      lockedUntil = performance.now() + LOCK_TIME
      throw new KitFailure('尝试次数过多，请稍后再试', LOCKED)
    },
  ),
}

declare global {
  /** Whether this build may play what only a phone can vouch for; false in production. */
  const __STAND_INS__: boolean
}
