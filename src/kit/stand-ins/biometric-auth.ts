import { biometrics } from '../biometrics'
import { KitFailure } from '../controls'

export interface BiometricAnswer {
  success: boolean
  cancelled?: boolean
  /** -8, 7, 9, 90010: locked; -6, -7, 1, 11, 12, 15: unavailable. */
  code?: number
  message?: string
}

export interface BiometricAuthPlugin {
  checkBiometricAvailability(
    answer: (availability: { available: boolean; biometricTypes: string[]; message?: string }) => void,
  ): void
  isBiometricEnrolled(answer: (isEnrolled: boolean) => void): void
  authenticate(titlePrefix: string | undefined, answer: (result: BiometricAnswer) => void): void
  /** Both in ms; 0: unknown. */
  getStartupMetrics?(answer: (metrics: { nativeStartedAt: number; uptimeMillis: number }) => void): void
}

declare module '../plugins' {
  interface Plugins {
    'biometric-auth': BiometricAuthPlugin
  }
}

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
