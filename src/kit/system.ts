import { tellPlugin } from './ask-plugin'
import { behaviourOf, controlled, controlledAsync, KitFailure } from './controls'

/** What a phone reports about itself. Fields that a system doesn't have are missing. */
interface SystemInfo {
  windowWidth: number
  windowHeight: number
  screenWidth: number
  screenHeight: number
  statusBarHeight: number
  safeAreaInsets: { top: number; right: number; bottom: number; left: number }
  pixelRatio?: number
  appPlatform: 'app'
  platform: string
  osName: string
  /** Name and version: "Android 14". */
  system?: string
  /** Android's API level. */
  apiLevel?: number
  language: string
  /** Minutes behind UTC: -480 in China. */
  timezoneOffset: number
  deviceId: string
  deviceBrand?: string
  brand?: string
  manufacturer?: string
  marketName?: string
  deviceModel?: string
  model?: string
  appVersion: string
  appWgtVersion: string
  appVersionCode: number
  /** Android's advertising identifier, if the system includes it. */
  oaid?: string
}

type Device = Partial<SystemInfo> & { platform: string }

declare global {
  /** The version in package.json. */
  const __APP_VERSION__: string
}

const DEVICE_ID_KEY = 'mivra-device'
const VERSION_KEY = 'mivra-version'

const deviceNames = (brand: string, marketName: string, model: string) => ({
  deviceBrand: brand,
  brand,
  manufacturer: brand,
  marketName,
  deviceModel: model,
  model,
})
const DEVICES: Record<string, Partial<SystemInfo>> = {
  android: { system: 'Android 14', apiLevel: 34, ...deviceNames('Mivra', '书桌手机', 'Desk') },
  ios: { system: 'iOS 18', ...deviceNames('Apple', 'iPhone', 'iPhone') },
}

/** True in a desktop browser, where the phone is simulated. */
export const isDesk = !/Android|iPhone|iPad/.test(navigator.userAgent)

/** Reads the phone's system and model from the browser's user agent. */
function ownDevice(): Device {
  const match = (pattern: RegExp) => pattern.exec(navigator.userAgent)?.[1]
  const ios = match(/(?:iPhone|CPU) OS (\d+)_/)
  if (ios) return { ...DEVICES.ios, platform: 'ios', system: `iOS ${ios}` }
  const android = Number(match(/Android (\d+)/))
  if (!android) return { ...DEVICES.android, platform: 'android' }
  const model = match(/; ([^;)]+) Build\//)
  const apiLevel = android + (android > 12 ? 20 : 19)
  return { platform: 'android', system: `Android ${android}`, apiLevel, deviceModel: model, model }
}
const own = ownDevice()

/**
 * A desktop browser simulates an Android phone. Tests can change it or parts of it:
 * `controls.set('system.device', { answer: { platform: 'ios' } })`.
 */
function device(): Device {
  const changes = behaviourOf('system.device')?.answer as Partial<SystemInfo> | undefined
  const { platform } = { ...own, ...changes }
  return { ...(platform === own.platform ? own : DEVICES[platform]), ...changes, platform }
}

export const platform = controlled('system.platform', (): string => device().platform)

/**
 * "Android", "iOS", or the name of another system. Allowed before privacy consent, like `platform`: reads no personal
 * data.
 */
export const osName = controlled(
  'system.osName',
  (): string => ({ android: 'Android', ios: 'iOS' })[platform()] ?? platform(),
)

/** Stays the same until the browser's data is deleted. */
export const deviceId = controlled('system.deviceId', (): string => {
  const known = localStorage.getItem(DEVICE_ID_KEY)
  if (known) return known
  const id = crypto.randomUUID()
  localStorage.setItem(DEVICE_ID_KEY, id)
  return id
})

function safeAreaInsets(): SystemInfo['safeAreaInsets'] {
  const style = getComputedStyle(document.documentElement)
  const inset = (name: string) => parseFloat(style.getPropertyValue(name)) || 0
  return { top: inset('--safe-top'), right: 0, bottom: inset('--safe-bottom'), left: 0 }
}

/** For updates that are only simulated. */
export const reportVersion = (version: string): void => localStorage.setItem(VERSION_KEY, version)
const appVersion = () => (__STAND_INS__ && localStorage.getItem(VERSION_KEY)) || __APP_VERSION__

export const info = controlled('system.info', (): SystemInfo => {
  const insets = safeAreaInsets()
  const version = appVersion()
  const [major = 0, minor = 0, patch = 0] = version.split('.').map(Number)
  return {
    windowWidth: innerWidth,
    windowHeight: innerHeight,
    screenWidth: innerWidth,
    screenHeight: innerHeight,
    statusBarHeight: insets.top,
    safeAreaInsets: insets,
    pixelRatio: devicePixelRatio,
    appPlatform: 'app',
    osName: platform(),
    language: navigator.language,
    timezoneOffset: new Date().getTimezoneOffset(),
    deviceId: deviceId(),
    appVersion: version,
    appWgtVersion: version,
    appVersionCode: major * 10_000 + minor * 100 + patch,
    ...device(),
  }
})

export const infoAsync = controlledAsync('system.infoAsync', async () => info())

/** The platform's own query for the advertising identifier, which only Android has. */
export const deviceIdentifier = controlledAsync('system.deviceIdentifier', async () => {
  if (platform() !== 'android') throw new KitFailure('deviceIdentifier:fail not supported')
  return { oaid: deviceId() }
})

/** One of Android's system properties, such as "ro.product.marketname"; '' if it isn't set. */
export const systemProperty = controlled('system.systemProperty', (name: string): string =>
  name === 'ro.product.marketname' && platform() === 'android' ? (device().marketName ?? '') : '',
)

export const notificationsAllowed = controlled(
  'system.notificationsAllowed',
  (): boolean => 'Notification' in window && Notification.permission === 'granted',
)

/** Hides the status bar. Does nothing on a desk, where the app must not fill the monitor. */
export const fullScreen = controlled('system.fullScreen', (on: boolean): void => {
  if (isDesk) return
  const change = on ? document.documentElement.requestFullscreen?.() : document.exitFullscreen?.()
  change?.catch(() => {})
})

/** Also for the picture of the app that phones show in their list of running apps. */
export const forbidScreenshots = controlled(
  'system.forbidScreenshots',
  (on: boolean): void => void tellPlugin('screen-guard', 'forbidScreenshots', on),
)
