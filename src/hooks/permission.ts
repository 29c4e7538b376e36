import { bus } from '@/kit/bus'
import { showModal } from '@/kit/dialogs'
import { logger } from '@/kit/log'
import { type Facility, IOS_STATUS, permissions } from '@/kit/permissions'
import { info, notificationsAllowed, openAppSettings, osName } from '@/kit/system'
import { useAppLockStore } from '@/store/modules/app-lock'
import { timeWindow } from '@/utils/time-window'

declare module '@/kit/bus' {
  interface BusEvents {
    'permission-app-lock:open-setting': void
  }
}

export type PermissionKind = Facility

const PROMPT = 120_000
const SETTINGS_VISIT = 600_000
/** From this level on Android names photos, videos and notifications one by one. */
const FINE_LEVEL = 33
const log = logger('[Permission]')

const names: Record<PermissionKind, string> = {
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
  const isFine = (info().apiLevel ?? 0) >= FINE_LEVEL
  const lists: Record<PermissionKind, string[]> = {
    camera: ['CAMERA'],
    photoLibrary: isFine
      ? ['READ_MEDIA_IMAGES', 'READ_MEDIA_VIDEO']
      : ['READ_EXTERNAL_STORAGE', 'WRITE_EXTERNAL_STORAGE'],
    record: ['RECORD_AUDIO'],
    location: ['ACCESS_FINE_LOCATION', 'ACCESS_COARSE_LOCATION'],
    push: isFine ? ['POST_NOTIFICATIONS'] : [],
    contact: ['READ_CONTACTS'],
    calendar: ['READ_CALENDAR', 'WRITE_CALENDAR'],
    memo: [],
  }
  return lists[kind].map((name) => `android.permission.${name}`)
}

async function requestOnAndroid(kind: PermissionKind): Promise<boolean> {
  const wanted = androidPermissions(kind)
  const granted = await Promise.all(wanted.map((name) => permissions.check(name)))
  if (granted.every(Boolean)) return true
  const { refused, blocked } = await permissions.request(wanted)
  return !refused.length && !blocked.length
}

/** iOS asks by itself when a facility is first used, so "never asked" counts as allowed. */
async function requestOnIos(kind: PermissionKind): Promise<boolean> {
  if (kind === 'push') return notificationsAllowed()
  const status = await permissions.iosStatus(kind)
  const isAsked = status !== IOS_STATUS.NOT_ASKED
  if (!isAsked && (kind === 'calendar' || kind === 'memo')) return permissions.requestEventStore(kind)
  return status !== IOS_STATUS.RESTRICTED && status !== IOS_STATUS.DENIED
}

/** Whether the app may use a facility now; asks the system where that is needed. Never fails. */
export async function requestPermission(kind: PermissionKind): Promise<boolean> {
  try {
    return await (osName() === 'iOS' ? requestOnIos(kind) : requestOnAndroid(kind))
  } catch (error) {
    log.error('Request permission error:', error)
    return false
  }
}

/** The app has sent the person to the system's settings and he has not come back yet. */
let settingsOpened = false
/** After it somebody else may be the one who brings the app back. */
const ownTrip = timeWindow(PROMPT)

/** Tells the app lock that the app loses the front to a prompt of its own. */
export function beginPrompt(longest = PROMPT): void {
  const lock = useAppLockStore()
  lock.setPermissionPromptActive(true)
  lock.markSkipNextHideClearToken(longest)
  ownTrip.open(longest)
}

/** Answers whether it has ended in time, so that the return is the person's own. */
export function endPrompt(): boolean {
  const lock = useAppLockStore()
  const isInTime = ownTrip.isOpen()
  settingsOpened = false
  ownTrip.close()
  lock.setPermissionPromptActive(false)
  lock.clearSkipNextHideClearToken()
  if (isInTime) bus.emit('resume-auth:suppress-once')
  return isInTime
}

export async function withPermissionPrompt<T>(operation: () => Promise<T>): Promise<T> {
  beginPrompt()
  try {
    return await operation()
  } finally {
    if (!settingsOpened) endPrompt()
  }
}

/** Sends the person to the settings; an opener that reports false has not opened them. */
export function openPermissionSettings(open: () => boolean | void = openAppSettings): boolean {
  settingsOpened = true
  beginPrompt(SETTINGS_VISIT)
  bus.emit('permission-app-lock:open-setting')
  let isOpen = false
  try {
    isOpen = open() !== false
  } finally {
    if (!isOpen) endPrompt()
  }
  return isOpen
}

/** True, once, for the return from a prompt or from the settings. */
export function consumePermissionSettingsReturn(): boolean {
  return (settingsOpened || useAppLockStore().isPermissionPromptActive) && endPrompt()
}

export const requestPermissionGuarded = (kind: PermissionKind): Promise<boolean> =>
  withPermissionPrompt(() => requestPermission(kind))

async function offersSettings(kind: PermissionKind, title: string, content?: string): Promise<boolean> {
  const refusal = `您拒绝了${names[kind]}权限，可能导致功能无法使用。请在设置中开启。`
  const { confirm } = await showModal({
    title,
    content: content ?? refusal,
    confirmText: '去设置',
    cancelText: '取消',
  })
  return confirm
}

/**
 * Asks for a permission and, when it is refused, shows the way to the settings. False also after a visit there:
 * the person repeats what he wanted to do.
 */
export async function ensurePermission(
  kind: PermissionKind,
  title = '权限申请',
  content?: string,
): Promise<boolean> {
  if (await requestPermissionGuarded(kind)) return true
  if (await withPermissionPrompt(() => offersSettings(kind, title, content))) openPermissionSettings()
  return false
}

/** The same without a word to the app lock, and without waiting for the person's answer. */
export async function ensurePermissionUnguarded(
  kind: PermissionKind,
  title = '权限申请',
  content?: string,
): Promise<boolean> {
  if (await requestPermission(kind)) return true
  void offersSettings(kind, title, content).then((wants) => wants && openAppSettings())
  return false
}
