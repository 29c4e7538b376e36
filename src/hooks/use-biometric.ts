import { type BiometricMode, biometrics } from '@/kit/biometrics'
import { logger } from '@/kit/log'
import { plugin, type Plugins } from '@/kit/plugins'
import { osName } from '@/kit/system'
import { getStartupAuthMethod, type StartupAuthMethod } from '@/utils/session/startup-password'
import { within } from '@/utils/within'

export type { BiometricMode }
export interface BiometricError {
  errMsg: string
  errCode?: number
  cancelled?: boolean
}
type Result<T> = [error: BiometricError | undefined, result: T]

const QUERY_LIMIT = 2000
const PROMPT_LIMIT = 30_000
const log = logger('[Biometric]')

type Bridge = Plugins['biometric-auth']
type AnswerOf<Method extends 'checkBiometricAvailability' | 'authenticate'> = Parameters<
  Parameters<Bridge[Method]> extends [...unknown[], infer Callback extends (answer: never) => void]
    ? Callback
    : never
>[0]

let metrics: Promise<{ nativeStartedAt: number; uptimeMillis?: number }> | undefined

/** The phone's own biometric plugin. A silent query counts as "not available"; the prompt itself has no limit. */
export const BiometricAuthBridge = {
  isSupported: () => plugin('biometric-auth') !== undefined,

  async checkAvailability(): Promise<AnswerOf<'checkBiometricAvailability'>> {
    const bridge = plugin('biometric-auth')
    const unavailable = (message: string) => ({ available: false, biometricTypes: [], message })
    if (!bridge) return unavailable('插件未加载')
    const answer = new Promise<AnswerOf<'checkBiometricAvailability'>>((resolve) =>
      bridge.checkBiometricAvailability(resolve),
    )
    return within(QUERY_LIMIT, answer, unavailable('check support timeout'))
  },

  async isEnrolled(): Promise<boolean> {
    const bridge = plugin('biometric-auth')
    if (!bridge) return false
    return within(QUERY_LIMIT, new Promise((resolve) => bridge.isBiometricEnrolled(resolve)), false)
  },

  async authenticate(titlePrefix?: string): Promise<AnswerOf<'authenticate'>> {
    const bridge = plugin('biometric-auth')
    if (!bridge) return { success: false, message: '插件未加载' }
    return new Promise((resolve) => bridge.authenticate(titlePrefix, resolve))
  },

  /** When the phone started the app's process, for the start-up times; asked once. */
  getStartupMetrics() {
    metrics ??= new Promise((resolve) => {
      const bridge = plugin('biometric-auth')
      if (!bridge?.getStartupMetrics) return resolve({ nativeStartedAt: 0 })
      bridge.getStartupMetrics(({ nativeStartedAt, uptimeMillis }) =>
        resolve({ nativeStartedAt: Number(nativeStartedAt) || 0, uptimeMillis }),
      )
    })
    return metrics
  },
}

/** The platform's answer as a pair; silence beyond the limit is a failure, and what comes later changes nothing. */
function answered<T>(
  limit: number,
  answer: Promise<T>,
  fail: string,
  timeout: string,
): Promise<Result<T | undefined>> {
  const settled = answer.then<Result<T>, Result<undefined>>(
    (result) => [undefined, result],
    ({ message, code = 0 }: { message?: string; code?: number }) => {
      log.error(message || fail)
      return [{ errMsg: message || fail, errCode: code }, undefined]
    },
  )
  return within<Result<T | undefined>>(limit, settled, [{ errMsg: timeout }, undefined])
}

function modesOf(types: string[]): BiometricMode[] {
  const modes: BiometricMode[] = []
  if (types.includes('face')) modes.push('facial')
  if (types.includes('fingerprint')) modes.push('fingerPrint')
  return modes.length || !types.includes('biometric') ? modes : ['facial', 'fingerPrint']
}

/** Biometrics as pairs of error and result: through the phone's plugin, else through the platform itself. */
export function useBiometric() {
  const [isAndroid, isIOS] = [osName() === 'Android', osName() === 'iOS']
  const hasBiometrics = isAndroid || isIOS
  const hasPlugin = hasBiometrics && BiometricAuthBridge.isSupported()

  async function checkSupport(): Promise<Result<{ isSupport: boolean; modes: BiometricMode[] }>> {
    const supported = (modes: BiometricMode[]) => ({ isSupport: modes.length > 0, modes })
    if (!hasBiometrics) return [undefined, supported([])]
    if (hasPlugin) {
      const { available, biometricTypes, message = '' } = await BiometricAuthBridge.checkAvailability()
      return available
        ? [undefined, supported(modesOf(biometricTypes))]
        : [{ errMsg: message }, supported([])]
    }
    const answer = answered(QUERY_LIMIT, biometrics.support(), 'check support fail', 'check support timeout')
    const [error, modes = []] = await answer
    return [error, supported(modes)]
  }

  async function checkEnrolled(
    mode: BiometricMode,
  ): Promise<Result<{ isEnrolled: boolean; mode: BiometricMode }>> {
    if (!hasBiometrics) return [undefined, { isEnrolled: false, mode }]
    if (hasPlugin) return [undefined, { isEnrolled: await BiometricAuthBridge.isEnrolled(), mode }]
    const answer = answered(
      QUERY_LIMIT,
      biometrics.enrolled(mode),
      'check enrolled fail',
      'check enrolled timeout',
    )
    const [error, isEnrolled = false] = await answer
    return [error, { isEnrolled, mode }]
  }

  /** Nothing unlocks without a successful answer of this. */
  async function authenticate(
    mode: BiometricMode | 'none',
    prompt = '请验证身份',
  ): Promise<Result<{ errMsg: string; mode: string } | undefined>> {
    const ok = { errMsg: 'authenticate:ok', mode }
    if (!hasBiometrics) return [{ errMsg: 'authenticate:fail' }, undefined]
    if (hasPlugin) {
      const { success, message, code, cancelled = false } = await BiometricAuthBridge.authenticate()
      if (success) return [undefined, ok]
      return [{ errMsg: message || 'authenticate:fail', errCode: code || undefined, cancelled }, undefined]
    }
    const modes: BiometricMode[] = [mode === 'none' ? 'fingerPrint' : mode]
    const prompted = biometrics.authenticate({ modes, challenge: 'varnel', prompt })
    const [error] = await answered(PROMPT_LIMIT, prompted, 'authenticate:fail', 'authenticate:fail timeout')
    return error ? [error, undefined] : [undefined, ok]
  }

  return { checkSupport, checkEnrolled, authenticate, isAndroid, isIOS, isHarmony: false, isApp: true }
}

export function pickBiometricMode(modes: BiometricMode[]): BiometricMode | 'none' {
  return (['facial', 'fingerPrint'] as const).find((mode) => modes.includes(mode)) ?? 'none'
}

/** The method to use on this device now: the chosen one, or the password where biometrics can't serve. */
export async function resolveStartupAuthMethod(): Promise<StartupAuthMethod> {
  if (getStartupAuthMethod() === 'password') return 'password'
  const { checkSupport, checkEnrolled } = useBiometric()
  const [supportError, { isSupport, modes }] = await checkSupport()
  const mode = pickBiometricMode(modes)
  if (supportError || !isSupport || mode === 'none') return 'password'
  const [enrolledError, { isEnrolled }] = await checkEnrolled(mode)
  return enrolledError || !isEnrolled ? 'password' : 'biometric'
}
