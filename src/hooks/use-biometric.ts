import { askPlugin } from '@/kit/ask-plugin'
import { getStartupAuthMethod, type StartupAuthMethod } from '@/utils/session/startup-password'

const PLUGIN = 'biometric-auth'
const QUERY_TIMEOUT = 2000
const NOT_LOADED = '插件未加载'

let metrics: Promise<{ nativeStartedAt: number; uptimeMillis?: number }> | undefined

/**
 * The phone's biometrics. If the plugin doesn't answer, it counts as "not available". The prompt itself has no time
 * limit.
 */
export const BiometricAuthBridge = {
  checkAvailability: async () =>
    (await askPlugin(PLUGIN, 'checkBiometricAvailability', [], QUERY_TIMEOUT)) ?? {
      available: false,
      biometricTypes: [],
      message: NOT_LOADED,
    },

  isEnrolled: async () => (await askPlugin(PLUGIN, 'isBiometricEnrolled', [], QUERY_TIMEOUT)) ?? false,

  authenticate: async (titlePrefix?: string) =>
    (await askPlugin(PLUGIN, 'authenticate', [titlePrefix], Infinity)) ?? {
      success: false,
      message: NOT_LOADED,
    },

  /** When the phone started the app's process. Asked only once. */
  getStartupMetrics() {
    metrics ??= askPlugin(PLUGIN, 'getStartupMetrics', []).then((answer) => ({
      ...answer,
      nativeStartedAt: Number(answer?.nativeStartedAt) || 0,
    }))
    return metrics
  },
}

/** The method to use now: the chosen one, or the password if biometrics aren't available. */
export async function resolveStartupAuthMethod(chosen = getStartupAuthMethod()): Promise<StartupAuthMethod> {
  if (chosen === 'password') return 'password'
  const { available, biometricTypes } = await BiometricAuthBridge.checkAvailability()
  if (!available || !biometricTypes?.length) return 'password'
  return (await BiometricAuthBridge.isEnrolled()) ? 'biometric' : 'password'
}
