import { whileAway } from './app'
import { type Behaviour, behaviourOf, controlled, controlledAsync } from './controls'
import { shielded } from './errors'

/** What a phone guards. */
export type Facility =
  'camera' | 'photoLibrary' | 'record' | 'location' | 'push' | 'contact' | 'calendar' | 'memo'

/** "blocked": refused for good, the system asks no more. */
export type PermissionState = 'undecided' | 'granted' | 'refused' | 'blocked'

/** What became of the permissions that were asked for, by Android's names. */
export interface PermissionAnswers {
  granted: string[]
  refused: string[]
  blocked: string[]
}

export interface PermissionRequestListener {
  requested?: (names: string[]) => void
  /** The system's dialog is about to ask for these. */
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
const facilityOf = (name: string): Facility => ANDROID[name.replace('android.permission.', '')] ?? 'memo'

/** What the browser guards itself, and how it is made to ask. All else it leaves to its file choosers. */
const GUARDS: Partial<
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

async function openDevice(wanted: MediaStreamConstraints): Promise<void> {
  const stream = await navigator.mediaDevices.getUserMedia(wanted)
  stream.getTracks().forEach((track) => track.stop())
}

async function hasDevice(kind: MediaDeviceKind): Promise<boolean> {
  const devices = (await navigator.mediaDevices?.enumerateDevices()) ?? []
  return devices.some((device) => device.kind === kind)
}

/** Dialogs that a test has answered in the person's place. */
const answered = new WeakSet<Behaviour>()

export async function permissionState(facility: Facility): Promise<PermissionState> {
  const told = behaviourOf(`permissions.${facility}`)
  if (told) return answered.has(told) ? (told.answer as PermissionState) : 'undecided'
  const guard = GUARDS[facility]
  if (!guard || (guard.device && !(await hasDevice(guard.device)))) return 'granted'
  const status = await navigator.permissions.query({ name: guard.name }).catch(() => undefined)
  return status?.state === 'granted' ? 'granted' : status?.state === 'denied' ? 'blocked' : 'undecided'
}

/**
 * Lets the system ask. A test answers in the person's place with `controls.set('permissions.camera', { answer:
 * 'granted' })`, "refused" or "blocked", with `delay` after a while, with `silent` never.
 */
export async function askForPermission(facility: Facility): Promise<PermissionState> {
  const told = behaviourOf(`permissions.${facility}`)
  if (told) {
    await new Promise<void>((resolve) => told.silent || setTimeout(resolve, told.delay ?? 0))
    answered.add(told)
    return told.answer as PermissionState
  }
  await GUARDS[facility]?.ask().catch(() => {})
  const state = await permissionState(facility)
  return state === 'undecided' ? 'refused' : state
}

const listeners = new Set<PermissionRequestListener>()
const tell = (call: (listener: PermissionRequestListener) => void) =>
  listeners.forEach((listener) => shielded(call, listener))

async function request(names: string[]): Promise<PermissionAnswers> {
  tell((listener) => listener.requested?.(names))
  const states = new Map<Facility, PermissionState>()
  for (const facility of names.map(facilityOf)) states.set(facility, await permissionState(facility))
  const open = names.filter((name) => ['undecided', 'refused'].includes(states.get(facilityOf(name))!))
  if (open.length) {
    tell((listener) => listener.confirmed?.(open))
    await whileAway(async () => {
      for (const facility of new Set(open.map(facilityOf)))
        states.set(facility, await askForPermission(facility))
    })
  }
  const those = (state: PermissionState) => names.filter((name) => states.get(facilityOf(name)) === state)
  const answers = { granted: those('granted'), refused: those('refused'), blocked: those('blocked') }
  tell((listener) => listener.completed?.(answers))
  return answers
}

/** The numbers in which iOS tells an authorization. */
export const IOS_STATUS = { NOT_ASKED: 0, RESTRICTED: 1, DENIED: 2, AUTHORIZED: 3, LIMITED: 4 } as const
const IOS_STATUS_OF = {
  undecided: IOS_STATUS.NOT_ASKED,
  refused: IOS_STATUS.DENIED,
  blocked: IOS_STATUS.DENIED,
  granted: IOS_STATUS.AUTHORIZED,
}

export const permissions = {
  /** Android: whether one of "android.permission.…" is granted. */
  check: controlledAsync(
    'permissions.check',
    async (name: string) => (await permissionState(facilityOf(name))) === 'granted',
  ),
  /** Android: asks for all of them; what is already granted or refused for good needs no dialog. */
  request: controlledAsync('permissions.request', request),
  /** Android: hears of every runtime request of the app, whoever makes it. Returns how to stop. */
  onRequest: controlled('permissions.onRequest', (listener: PermissionRequestListener) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }),
  /** iOS: one of `IOS_STATUS`. */
  iosStatus: controlledAsync(
    'permissions.iosStatus',
    async (facility: Facility): Promise<number> => IOS_STATUS_OF[await permissionState(facility)],
  ),
  /** iOS: asks for the calendar or the reminders; other facilities are asked for when they are first used. */
  requestEventStore: controlledAsync(
    'permissions.requestEventStore',
    async (facility: 'calendar' | 'memo') =>
      (await whileAway(() => askForPermission(facility))) === 'granted',
  ),
}
