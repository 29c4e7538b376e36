import { globalData } from '@/kit/app'
import { logger } from '@/kit/log'
import { info, infoAsync } from '@/kit/system'
import { hasPrivacyConsent } from './privacy-consent'

type RawSystemInfo = ReturnType<typeof info>

/** Stands in until the person has agreed that the phone may be asked, and wherever it does not answer. */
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

const KEY = '__varnelSystemInfoCache__'
const log = logger('[SystemInfo]')
const held = () => globalData[KEY] as SystemInfo | undefined

const isUsable = (record?: SystemInfo): record is SystemInfo =>
  record !== undefined && !record.isFallback && record.windowWidth > 0 && record.windowHeight > 0

/** A zero size and an empty name count as missing. */
export function normalizeSystemInfo(raw: Partial<RawSystemInfo>): SystemInfo {
  const given = Object.fromEntries(
    Object.entries(raw).filter(([key, value]) => value !== undefined && (!(key in FALLBACK) || value)),
  )
  const record = {
    ...FALLBACK,
    ...given,
    safeAreaInsets: { ...FALLBACK.safeAreaInsets, ...raw.safeAreaInsets },
    isFallback: raw === FALLBACK,
  } as SystemInfo
  globalData[KEY] = record
  return record
}

let isReading = false

export function refreshSystemInfoAsync(): void {
  if (!hasPrivacyConsent() || isReading) return
  isReading = true
  infoAsync()
    .then(normalizeSystemInfo, (error) => log.warn('the phone does not tell about itself:', error))
    .finally(() => (isReading = false))
}

/** Answers at once, whatever happens; before consent without asking the phone. */
export function getSystemInfoCached(): SystemInfo {
  const known = held()
  if (isUsable(known)) return known
  if (hasPrivacyConsent()) {
    try {
      const raw = info()
      if (raw.windowWidth) return normalizeSystemInfo(raw)
    } catch (error) {
      log.warn('the phone does not tell about itself:', error)
    }
    refreshSystemInfoAsync()
  }
  return known ?? normalizeSystemInfo(FALLBACK)
}
