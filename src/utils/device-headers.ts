import { systemProperty } from '@/kit/system'
import { getChannelHeaderValue } from '@/config/env'
import type { SystemInfo } from './system-info'

const UNKNOWN_VERSION = '1.0.4'
const MARKET_NAMES = [
  'ro.product.marketname',
  'ro.config.marketing_name',
  'ro.product.vendor.marketname',
  'ro.product.odm.marketname',
  'ro.product.system.marketname',
]
const PLATFORMS: Record<string, string> = { ios: 'iOS', android: 'Android' }

function firstOf<T>(sources: T[], read: (source: T) => string | undefined): string {
  for (const source of sources) {
    const text = read(source)?.trim()
    if (text) return text
  }
  return ''
}
const firstText = (...texts: (string | undefined)[]) => firstOf(texts, (text) => text)

let marketName: string | undefined

/** "Xiaomi Redmi K70", but not "Huawei HUAWEI Mate 60". */
export function deviceName(system: Partial<SystemInfo>): string {
  const brand = firstText(system.deviceBrand, system.brand, system.manufacturer)
  marketName ??= firstOf(MARKET_NAMES, systemProperty)
  const name = firstText(system.marketName, marketName) || firstText(system.deviceModel, system.model)
  return name.toLowerCase().includes(brand.toLowerCase()) ? name : `${brand} ${name}`.trim()
}

/** Before consent nothing in here tells about the phone. */
export function deviceHeaders(system: SystemInfo): Record<string, string> {
  const { isFallback, deviceId = '', appWgtVersion, appVersion, appVersionCode = '', platform } = system
  return {
    'Device-Id': deviceId,
    'App-Version': appWgtVersion || appVersion || UNKNOWN_VERSION,
    'App-Channel': getChannelHeaderValue(),
    'version-code': String(appVersionCode),
    device: isFallback ? '' : deviceName(system),
    Platform: isFallback ? '' : (PLATFORMS[platform] ?? platform),
  }
}
