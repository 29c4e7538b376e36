import type { BiometricAuthPlugin } from '@contract/shell'
import { biometrics } from '../biometrics'
import { KitFailure } from '../controls'

const TYPES = { facial: 'face', fingerPrint: 'fingerprint' }

export const biometricAuth = (): BiometricAuthPlugin => ({
  async checkBiometricAvailability(answer) {
    const modes = await biometrics.support()
    answer({ available: modes.length > 0, biometricTypes: modes.map((mode) => TYPES[mode]) })
  },
  async isBiometricEnrolled(answer) {
    const [mode] = await biometrics.support()
    answer(mode !== undefined && (await biometrics.enrolled(mode)))
  },
  async authenticate(titlePrefix = '', answer) {
    try {
      const modes = await biometrics.support()
      await biometrics.authenticate({ modes, challenge: '', prompt: `${titlePrefix}验证身份` })
      answer({ success: true })
    } catch (failure) {
      const { message, code } = failure as KitFailure
      answer({ success: false, cancelled: code === biometrics.CANCELLED, code, message })
    }
  },
  getStartupMetrics: (answer) =>
    answer({ nativeStartedAt: performance.timeOrigin, uptimeMillis: performance.now() }),
})
