import { until } from '@vueuse/core'
import { logger } from '@/kit/log'
import { type Facility, IOS_STATUS, openAppSettings, permissions } from '@/kit/permissions'
import { info, notificationsAllowed, platform } from '@/kit/system'
import { useAppLockStore } from '@/store/modules/app-lock'
import { useUserStore } from '@/store/modules/user'
import { toastHelper } from '@/utils/toast'

export type PermissionKind = Facility

const SETTINGS_TIME = 600_000
/** Since this API level Android has separate permissions for photos, videos and notifications. */
const SEPARATE_PERMISSIONS_LEVEL = 33
const log = logger('[Permission]')

export const permissionNames: Record<PermissionKind, string> = {
  camera: '相机',
  photoLibrary: '相册',
  record: '麦克风',
  location: '定位',
  push: '通知',
  contact: '通讯录',
  calendar: '日历',
  memo: '备忘录',
}

function androidPermissions(kind: PermissionKind): string[] {
  const hasSeparatePermissions = (info().apiLevel ?? 0) >= SEPARATE_PERMISSIONS_LEVEL
  const lists: Record<PermissionKind, string[]> = {
    camera: ['CAMERA'],
    photoLibrary: hasSeparatePermissions
      ? ['READ_MEDIA_IMAGES', 'READ_MEDIA_VIDEO']
      : ['READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE'],
    record: ['RECORD_AUDIO'],
    location: ['ACCESS_FINE_LOCATION', 'ACCESS_COARSE_LOCATION'],
    push: hasSeparatePermissions ? ['POST_NOTIFICATIONS'] : [],
    contact: ['READ_CONTACTS'],
    calendar: ['READ_CALENDAR', 'WRITE_CALENDAR'],
    memo: [],
  }
  return lists[kind].map((name) => `android.permission.${name}`)
}

async function askFor(names: string[]): Promise<boolean> {
  const { refused, blocked } = await permissions.request(names)
  return !refused.length && !blocked.length
}

async function requestOnAndroid(kind: PermissionKind): Promise<boolean> {
  const wanted = androidPermissions(kind)
  const granted = await Promise.all(wanted.map((name) => permissions.check(name)))
  return granted.every(Boolean) || askFor(wanted)
}

/** iOS asks by itself at the first use, so "never asked" counts as allowed. */
async function requestOnIos(kind: PermissionKind): Promise<boolean> {
  if (kind === 'push') return askFor([kind])
  const status = await permissions.iosStatus(kind)
  const isAsked = status !== IOS_STATUS.NOT_ASKED
  if (!isAsked && (kind === 'calendar' || kind === 'memo')) return permissions.requestEventStore(kind)
  return status !== IOS_STATUS.RESTRICTED && status !== IOS_STATUS.DENIED
}

/** Whether the app may use a facility. Asks the system if needed. Never throws. */
async function requestPermission(kind: PermissionKind): Promise<boolean> {
  try {
    return await (platform() === 'ios' ? requestOnIos(kind) : requestOnAndroid(kind))
  } catch (error) {
    log.error('Request permission error:', error)
    return false
  }
}

/** Whether the system shows the app's notifications. Unlike `requestPermission` it never asks the user. */
export async function areNotificationsOn(): Promise<boolean> {
  try {
    const needed = platform() === 'ios' ? [] : androidPermissions('push')
    const granted = await Promise.all(needed.map((name) => permissions.check(name)))
    return notificationsAllowed() && granted.every(Boolean)
  } catch (error) {
    log.warn('the notification setting cannot be read:', error)
    return false
  }
}

/** Opens the app's page in the system's settings. The return isn't locked. If `open` returns false, it didn't open. */
export function openPermissionSettings(open: () => boolean | void = openAppSettings): boolean {
  const lock = useAppLockStore()
  const trip = lock.beginTrip(SETTINGS_TIME)
  let isOpen = false
  try {
    isOpen = trip !== undefined && open() !== false
  } finally {
    if (!isOpen) lock.endTrip(trip)
  }
  return isOpen
}

async function askToOpenSettings(kind: PermissionKind, title: string, content?: string): Promise<boolean> {
  const refusal = `您拒绝了${permissionNames[kind]}权限，可能导致功能无法使用。请在设置中开启。`
  const { confirm } = await toastHelper.showModal({
    title,
    content: content ?? refusal,
    confirmText: '去设置',
    cancelText: '取消',
  })
  return confirm
}

/**
 * Asks for a permission. If it is refused, offers to open the settings and returns false, even if the user then
 * grants it: the user must repeat the action.
 */
export async function ensurePermission(
  kind: PermissionKind,
  title = '权限申请',
  content?: string,
): Promise<boolean> {
  if (await requestPermission(kind)) return true
  if (await askToOpenSettings(kind, title, content)) openPermissionSettings()
  return false
}

/**
 * Says which permission is missing and offers to open the settings. The return from there is locked. If the lock closes
 * the question, it is asked again after unlocking.
 */
export async function offerAppSettings(...request: Parameters<typeof askToOpenSettings>): Promise<void> {
  if (await askToOpenSettings(...request)) return openAppSettings()
  const [lock, user] = [useAppLockStore(), useUserStore()]
  if (!lock.isResumeAuthActive) return
  await until(() => lock.isResumeAuthActive).toBe(false)
  // The end of the session opens the lock too.
  if (user.token) await offerAppSettings(...request)
}

/** Like `ensurePermission`, but the dialog isn't awaited, and the return from the settings is locked. */
export async function ensurePermissionUnguarded(
  kind: PermissionKind,
  title = '权限申请',
  content?: string,
): Promise<boolean> {
  if (await requestPermission(kind)) return true
  void offerAppSettings(kind, title, content)
  return false
}
