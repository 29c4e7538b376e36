import { logger } from '@/kit/log'
import { info, infoAsync } from '@/kit/system'
import { hasPrivacyConsent } from './privacy-consent'

type RawSystemInfo = ReturnType<typeof info>

/** Used before consent, and if the phone doesn't answer. */
const FALLBACK = {
  windowWidth: 375,
  windowHeight: 812,
  screenWidth: 375,
  screenHeight: 812,
  statusBarHeight: 44,
  safeAreaInsets: { top: 44, right: 0, bottom: 34, left: 0 },
  platform: 'ios',
  osName: 'ios',
}

export type SystemInfo = Omit<RawSystemInfo, keyof typeof FALLBACK> &
  typeof FALLBACK & { isFallback: boolean }

const log = logger('[SystemInfo]')
let cached: SystemInfo | undefined

const isUsable = (record?: SystemInfo): record is SystemInfo =>
  record !== undefined && !record.isFallback && record.windowWidth > 0 && record.windowHeight > 0

/** A size of 0 and an empty name count as missing. */
function normalizeSystemInfo(raw: Partial<RawSystemInfo>): SystemInfo {
  const values = Object.fromEntries(
    Object.entries(raw).filter(([key, value]) => value !== undefined && (!(key in FALLBACK) || value)),
  )
  cached = {
    ...FALLBACK,
    ...values,
    safeAreaInsets: { ...FALLBACK.safeAreaInsets, ...raw.safeAreaInsets },
    isFallback: raw === FALLBACK,
  } as SystemInfo
  return cached
}

let isReading = false

export function refreshSystemInfoAsync(): void {
  if (!hasPrivacyConsent() || isReading) return
  isReading = true
  infoAsync()
    .then(normalizeSystemInfo, (error) => log.warn('no system information:', error))
    .finally(() => (isReading = false))
}

/** Never waits or throws. Doesn't query the phone before consent. */
export function getSystemInfoCached(): SystemInfo {
  if (isUsable(cached)) return cached
  if (hasPrivacyConsent()) {
    try {
      const raw = info()
      if (raw.windowWidth) return normalizeSystemInfo(raw)
    } catch (error) {
      log.warn('no system information:', error)
    }
    refreshSystemInfoAsync()
  }
  return cached ?? normalizeSystemInfo(FALLBACK)
}
