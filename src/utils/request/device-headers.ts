import { getChannelHeaderValue } from '@/config/env'
import { osName, systemProperty } from '@/kit/system'
import { text } from '@/utils/answers'
import type { SystemInfo } from '@/utils/system-info'

const MARKET_NAMES = [
  'ro.product.marketname',
  'ro.config.marketing_name',
  'ro.product.vendor.marketname',
  'ro.product.odm.marketname',
  'ro.product.system.marketname',
]

/** Some phones report a number, such as the model 2201. */
const firstText = (...values: unknown[]) => values.map((value) => text(value).trim()).find(Boolean) ?? ''

function readProperty(name: string): string {
  try {
    return systemProperty(name)
  } catch {
    return ''
  }
}

let knownMarketName: string | undefined
/** Read only once: a phone's name doesn't change. */
const marketName = () => (knownMarketName ??= firstText(...MARKET_NAMES.map(readProperty)))

/** "Xiaomi Redmi K70", but not "Huawei HUAWEI Mate 60". */
export function deviceName(system: Partial<SystemInfo>): string {
  const brand = firstText(system.deviceBrand, system.brand, system.manufacturer)
  const name = firstText(system.marketName, system.deviceModel, system.model)
  return name.toLowerCase().includes(brand.toLowerCase()) ? name : `${brand} ${name}`.trim()
}

/** Contains no device data before consent. */
export function deviceHeaders(system: SystemInfo): Record<string, string> {
  const { isFallback, deviceId, appWgtVersion, appVersion, appVersionCode } = system
  return {
    'Device-Id': text(deviceId),
    'App-Version': firstText(appWgtVersion, appVersion, __APP_VERSION__),
    'App-Channel': getChannelHeaderValue(),
    'version-code': text(appVersionCode),
    device: isFallback ? '' : deviceName({ ...system, marketName: system.marketName || marketName() }),
    Platform: isFallback ? '' : osName(),
  }
}
