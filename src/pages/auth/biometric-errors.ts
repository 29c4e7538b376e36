/** Meaning of a failed biometric prompt. Negative codes are from iOS, small ones from Android. */
interface Kind {
  codes: number[]
  words: string[]
}

const lockout: Kind = {
  codes: [-8, 7, 9, 90010],
  words: ['too many attempts', 'lockout', 'locked', '尝试次数过多', '锁定'],
}

const unavailable: Kind = {
  codes: [-6, -7, 1, 11, 12, 15],
  words: [
    // The phone has no biometrics, or the plugin didn't answer.
    '插件未加载',
    'not available',
    'unavailable',
    'not enrolled',
    'not registered',
    'no biometric',
    'no fingerprint',
    'no facial',
    'no hardware',
    'hardware unavailable',
    'security update',
    '生物特征不可用',
    '生物认证当前不可用',
    '生物认证硬件当前不可用',
    '用户未录入生物信息',
    '设备不支持生物认证',
    '需要安全更新',
  ],
}

const matches = ({ codes, words }: Kind, code = 0, message = '') =>
  codes.includes(code) || words.some((word) => message.toLowerCase().includes(word))

export const isBiometricLockout = (code?: number, message?: string) => matches(lockout, code, message)
export const classifyBiometricUnavailable = (code?: number, message?: string) =>
  matches(unavailable, code, message)
