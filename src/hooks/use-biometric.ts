import { askPlugin } from '@/kit/ask-plugin'
import { getStartupAuthMethod, type StartupAuthMethod } from '@/utils/session/startup-password'

const PLUGIN = 'biometric-auth'
const QUERY_LIMIT = 2000
const NOT_LOADED = '插件未加载'

let metrics: Promise<{ nativeStartedAt: number; uptimeMillis?: number }> | undefined

/** The phone's own biometrics. A plugin that can't answer has answered in the negative; the prompt has no limit. */
export const BiometricAuthBridge = {
  checkAvailability: async () =>
    (await askPlugin(PLUGIN, 'checkBiometricAvailability', [], QUERY_LIMIT)) ?? {
      available: false,
      biometricTypes: [],
      message: NOT_LOADED,
    },

  isEnrolled: async () => (await askPlugin(PLUGIN, 'isBiometricEnrolled', [], QUERY_LIMIT)) ?? false,

  authenticate: async (titlePrefix?: string) =>
    (await askPlugin(PLUGIN, 'authenticate', [titlePrefix], Infinity)) ?? {
      success: false,
      message: NOT_LOADED,
    },

  /** When the phone started the app's process, for the start-up times; asked once. */
  getStartupMetrics() {
    metrics ??= askPlugin(PLUGIN, 'getStartupMetrics', []).then((answer) => ({
      ...answer,
      nativeStartedAt: Number(answer?.nativeStartedAt) || 0,
    }))
    return metrics
  },
}

/** The method to use on this device now: the chosen one, or the password where biometrics can't serve. */
export async function resolveStartupAuthMethod(): Promise<StartupAuthMethod> {
  if (getStartupAuthMethod() === 'password') return 'password'
  const { available, biometricTypes } = await BiometricAuthBridge.checkAvailability()
  if (!available || !biometricTypes?.length) return 'password'
  return (await BiometricAuthBridge.isEnrolled()) ? 'biometric' : 'password'
}
