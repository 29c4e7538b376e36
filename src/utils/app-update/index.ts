import { UPDATE_METHOD, UPDATE_TYPE } from '@contract/device'
import { installer } from '@/kit/installer'
import { platform } from '@/kit/system'
import { flag, number, optional, record, text } from '@/utils/answers'
import { call } from '@/utils/request'
import { getSystemInfoCached } from '@/utils/system-info'

/** "wgt": new pages and scripts; "native": the whole app, on iOS from the store. */
export type PackageType = 'wgt' | 'native'

export interface UpdateInfo {
  hasUpdate: boolean
  version: string
  /** One note a line. */
  content: string
  /** The user can't refuse it. */
  force: boolean
  /** Installed without asking the user. */
  silent: boolean
  type: PackageType
  /** The package's address, on iOS the store's. */
  url: string
  signature: string
}

/** Larger than 0 if `a` is newer: "1.10" is newer than "1.9", and "1.0" equals "1.0.0". */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [a, b].map((version) => version.split('.').map((part) => Number(part) || 0))
  const count = Math.max(left!.length, right!.length)
  const differences = Array.from({ length: count }, (_, index) => (left![index] ?? 0) - (right![index] ?? 0))
  return differences.find((difference) => difference) ?? 0
}

/** False in a browser: only a phone can install versions. */
export const canInstallUpdates = (): boolean => platform() === 'ios' || installer.isAvailable()

export function getCurrentVersion(): string {
  const { appWgtVersion, appVersion } = getSystemInfoCached()
  const [resources, app] = [appWgtVersion || __APP_VERSION__, appVersion || __APP_VERSION__]
  return compareVersions(app, resources) > 0 ? app : resources
}

const readAnswer = record({
  version: text,
  content: text,
  has_update: optional(flag),
  url: text,
  update_type: number,
  update_method: number,
  signature: text,
})

/** Whether there is something to offer. The whole app can't be installed silently, and nobody goes back a version. */
export const isNewer = (update?: UpdateInfo): boolean =>
  update !== undefined &&
  update.hasUpdate &&
  update.url !== '' &&
  !(update.silent && update.type === 'native') &&
  compareVersions(update.version, getCurrentVersion()) > 0

/** Returns undefined if the service doesn't answer. */
export async function fetchUpdate(): Promise<UpdateInfo | undefined> {
  const [error, data] = await call('check/update', {}, { isShowToast: false })
  if (error || !data) return undefined
  const { version, content, has_update, url, update_type, update_method, signature } = readAnswer(data)
  return {
    hasUpdate: has_update ?? (version !== '' && compareVersions(version, getCurrentVersion()) > 0),
    version,
    content,
    force: update_type === UPDATE_TYPE.FORCE,
    silent: update_type === UPDATE_TYPE.SILENT,
    type: platform() !== 'ios' && update_method === UPDATE_METHOD.WGT ? 'wgt' : 'native',
    url,
    signature,
  }
}
