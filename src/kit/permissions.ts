import { whileAppHidden } from './app'
import { type Behaviour, behaviourOf, controlled, controlledAsync } from './controls'
import { runAndReport } from './errors'
import { showScreen } from './screens'

/** What a phone gives access to only with the user's permission. */
export type Facility =
  'camera' | 'photoLibrary' | 'record' | 'location' | 'push' | 'contact' | 'calendar' | 'memo'

/** "blocked": refused permanently, so the system doesn't ask again. */
export type PermissionState = 'undecided' | 'granted' | 'refused' | 'blocked'

/** The requested permissions by result: Android's names, or the facility where iOS asks. */
interface PermissionAnswers {
  granted: string[]
  refused: string[]
  blocked: string[]
}

interface PermissionRequestListener {
  requested?: (names: string[]) => void
  /** Called before the system's dialog asks for these. */
  confirmed?: (names: string[]) => void
  completed?: (answers: PermissionAnswers) => void
}

const ANDROID: Record<string, Facility> = {
  CAMERA: 'camera',
  READ_EXTERNAL_STORAGE: 'photoLibrary',
  WRITE_EXTERNAL_STORAGE: 'photoLibrary',
  READ_MEDIA_IMAGES: 'photoLibrary',
  READ_MEDIA_VIDEO: 'photoLibrary',
  RECORD_AUDIO: 'record',
  ACCESS_FINE_LOCATION: 'location',
  ACCESS_COARSE_LOCATION: 'location',
  POST_NOTIFICATIONS: 'push',
  READ_CONTACTS: 'contact',
  READ_CALENDAR: 'calendar',
  WRITE_CALENDAR: 'calendar',
}
const facilityOf = (name: string) => ANDROID[name.replace('android.permission.', '')] ?? (name as Facility)

/** Permissions that browsers know, and a call that makes them ask. All others count as granted. */
const BROWSER_PERMISSIONS: Partial<
  Record<Facility, { name: PermissionName; device?: MediaDeviceKind; ask: () => Promise<unknown> }>
> = {
  camera: { name: 'camera', device: 'videoinput', ask: () => openDevice({ video: true }) },
  record: { name: 'microphone', device: 'audioinput', ask: () => openDevice({ audio: true }) },
  location: {
    name: 'geolocation',
    ask: () => new Promise((found, failed) => navigator.geolocation.getCurrentPosition(found, failed)),
  },
  push: { name: 'notifications', ask: async () => Notification.requestPermission() },
}

async function openDevice(constraints: MediaStreamConstraints): Promise<void> {
  const stream = await navigator.mediaDevices.getUserMedia(constraints)
  stream.getTracks().forEach((track) => track.stop())
}

async function hasDevice(kind: MediaDeviceKind): Promise<boolean> {
  const devices = (await navigator.mediaDevices?.enumerateDevices()) ?? []
  return devices.some((device) => device.kind === kind)
}

const NOTIFICATION_STATES = { default: 'undecided', granted: 'granted', denied: 'blocked' } as const

/** Dialogs that a test has already answered. */
const answeredByTest = new WeakSet<Behaviour>()

export async function permissionState(facility: Facility): Promise<PermissionState> {
  const behaviour = behaviourOf(`permissions.${facility}`)
  if (behaviour) return answeredByTest.has(behaviour) ? (behaviour.answer as PermissionState) : 'undecided'
  // A web view has `Notification` from the phone's shell, which `navigator.permissions` doesn't know.
  if (facility === 'push' && 'Notification' in window) return NOTIFICATION_STATES[Notification.permission]
  const permission = BROWSER_PERMISSIONS[facility]
  if (!permission || (permission.device && !(await hasDevice(permission.device)))) return 'granted'
  const status = await navigator.permissions?.query({ name: permission.name }).catch(() => undefined)
  return status?.state === 'granted' ? 'granted' : status?.state === 'denied' ? 'blocked' : 'undecided'
}

/**
 * Makes the system ask the user. Tests answer instead with `controls.set('permissions.camera', { answer: 'granted'
 * })`, "refused" or "blocked"; with `delay` later, with `silent` never.
 */
export async function askForPermission(facility: Facility): Promise<PermissionState> {
  const behaviour = behaviourOf(`permissions.${facility}`)
  if (behaviour) {
    await new Promise<void>((resolve) => behaviour.silent || setTimeout(resolve, behaviour.delay ?? 0))
    answeredByTest.add(behaviour)
    return behaviour.answer as PermissionState
  }
  const isUsable = await BROWSER_PERMISSIONS[facility]?.ask().then(
    () => true,
    () => false,
  )
  const state = await permissionState(facility)
  if (state !== 'undecided') return state
  // Many phones tell no states, and iPhones none but "prompt". Notifications tell it themselves.
  return isUsable && facility !== 'push' ? 'granted' : 'refused'
}

const listeners = new Set<PermissionRequestListener>()
const notify = (call: (listener: PermissionRequestListener) => void) =>
  listeners.forEach((listener) => runAndReport(call, listener))

async function request(names: string[]): Promise<PermissionAnswers> {
  notify((listener) => listener.requested?.(names))
  const states = new Map<Facility, PermissionState>()
  for (const facility of names.map(facilityOf)) states.set(facility, await permissionState(facility))
  const toAsk = names.filter((name) => ['undecided', 'refused'].includes(states.get(facilityOf(name))!))
  if (toAsk.length) {
    notify((listener) => listener.confirmed?.(toAsk))
    await whileAppHidden(async () => {
      for (const facility of new Set(toAsk.map(facilityOf)))
        states.set(facility, await askForPermission(facility))
    })
  }
  const namesWith = (state: PermissionState) => names.filter((name) => states.get(facilityOf(name)) === state)
  const answers = {
    granted: namesWith('granted'),
    refused: namesWith('refused'),
    blocked: namesWith('blocked'),
  }
  notify((listener) => listener.completed?.(answers))
  return answers
}

/** iOS's numbers for a permission's state. */
export const IOS_STATUS = { NOT_ASKED: 0, RESTRICTED: 1, DENIED: 2, AUTHORIZED: 3, LIMITED: 4 } as const
const IOS_STATUS_OF = {
  undecided: IOS_STATUS.NOT_ASKED,
  refused: IOS_STATUS.DENIED,
  blocked: IOS_STATUS.DENIED,
  granted: IOS_STATUS.AUTHORIZED,
}

export const permissions = {
  /** Android: whether a permission ("android.permission.…") is granted. */
  check: controlledAsync(
    'permissions.check',
    async (name: string) => (await permissionState(facilityOf(name))) === 'granted',
  ),
  /** Android: asks for all of them, except those already granted or permanently refused. */
  request: controlledAsync('permissions.request', request),
  /** Called for every permission request of the app. Returns a function that stops listening. */
  onRequest: controlled('permissions.onRequest', (listener: PermissionRequestListener) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }),
  /** iOS: one of `IOS_STATUS`. */
  iosStatus: controlledAsync(
    'permissions.iosStatus',
    async (facility: Facility): Promise<number> => IOS_STATUS_OF[await permissionState(facility)],
  ),
  /** iOS: asks for the calendar or the reminders. For other facilities the system asks at their first use. */
  requestEventStore: controlledAsync(
    'permissions.requestEventStore',
    async (facility: 'calendar' | 'memo') => (await request([facility])).granted.length > 0,
  ),
}

const openSettings = (operation: string) =>
  controlled(`permissions.${operation}`, (): void => {
    if (window.mivraShell?.openSettings) return window.mivraShell.openSettings()
    void whileAppHidden(() => showScreen(() => import('./screens/SettingsScreen.vue')))
  })

/** Opens the app's page in the phone's settings, where the user can change permissions. */
export const openAppSettings = openSettings('openAppSettings')
export const openNotificationSettings = openSettings('openNotificationSettings')
