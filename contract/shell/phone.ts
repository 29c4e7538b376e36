type Done = (answer: { success: boolean }) => void

/** A file is named after its version: "1.0.5.wgt". */
export interface AppInstaller {
  /**
   * Takes an archive of a new `dist/app`; how it is packed is up to you. The running app still loads the old files, so
   * they are served until it reloads.
   */
  installResources(file: File, done: (answer: { success: boolean; message?: string }) => void): void
  /** Answers when the system's installer has opened. */
  installApp(file: File, done: (answer: { success: boolean; message?: string }) => void): void
  isAllowed(answer: (isAllowed: boolean) => void): void
  openSettings(): void
}

export interface BiometricAnswer {
  success: boolean
  cancelled?: boolean
  /** -8, 7, 9, 90010: locked; -6, -7, 1, 11, 12, 15: unavailable. */
  code?: number
  message?: string
}

export interface BiometricAuthPlugin {
  /** Without types the app asks for its password. */
  checkBiometricAvailability(
    answer: (availability: { available: boolean; biometricTypes: string[]; message?: string }) => void,
  ): void
  isBiometricEnrolled(answer: (isEnrolled: boolean) => void): void
  authenticate(titlePrefix: string | undefined, answer: (result: BiometricAnswer) => void): void
  /** `nativeStartedAt` is in ms since 1970; 0: unknown. */
  getStartupMetrics?(answer: (metrics: { nativeStartedAt: number; uptimeMillis?: number }) => void): void
}

/** One row of a content provider, by the names of its columns. */
export type Row = Record<string, string | number>

/**
 * Android's calendars, events and reminders, as rows under "content://" addresses. The app writes into the first calendar
 * whose `visible` is 1 and that has an `account_name`. After a refused access the answers are empty: `undefined` or ''.
 */
export interface CalendarProvider {
  query(uri: string, answer: (rows?: Row[]) => void): void
  /**
   * Answers with the address of the new row, which ends with its id; with '' if the phone refuses it. A repeated event
   * comes with `dtend`, for which Android may want `duration`.
   */
  insert(uri: string, row: Row, answer: (uri: string) => void): void
  /** Answers with the number of deleted rows. */
  delete(uri: string, id: string, answer: (count?: number) => void): void
}

export interface CalendarEntry {
  title: string
  description: string
  location: string
  /** In ms since 1970. */
  startTime: number
  endTime: number
  /** Minutes before the start. */
  alarmMinutes: number
  /** One of `RECURRENT` in "key-days.ts". */
  recurrent: number
}

interface CalendarAnswer {
  success: boolean
  eventId?: string
  /** With "denied", after a refused access, the app offers the phone's settings. */
  error?: string
}

/** iOS's calendar. */
export interface CalendarPlugin {
  addEvent(entry: CalendarEntry, answer: (answer: CalendarAnswer) => void): void
  removeEvent(entry: { eventId: string }, answer: (answer: CalendarAnswer) => void): void
}

export type Carrier = 'CM' | 'CU' | 'CT'

export interface CarrierStep {
  code: number
  /** On success {`token`}, never as text, otherwise the carrier's message, sometimes as JSON text. */
  result?: string | { token?: string }
}

export interface CarrierAnswer {
  success: boolean
  message?: string
  cancelled?: boolean
  /** Masked. */
  phoneNumber?: string
  carrier?: Carrier
  token?: string
  appId?: string
}

/**
 * Sign-in with the number of the SIM card, on the carrier's own page. The services in `backend` take only a `token` made by
 * `quickLoginToken`.
 */
export interface CarrierLoginPlugin {
  init(options: { appId: string }, answer: (answer: CarrierAnswer) => void): void
  /** A success brings `phoneNumber` and `carrier`. */
  preLogin(answer: (answer: CarrierAnswer) => void): void
  /** Android. Codes: page open 1000, signed in 1000, cancelled 1011, other way to sign in 9001. */
  startLogin(
    onPage: (step: CarrierStep) => void,
    onLogin: (step: CarrierStep) => void,
    onOtherLogin: (step: CarrierStep) => void,
  ): void
  /** iOS. A success brings `token`, `carrier` and `appId`. */
  oneTapLogin(answer: (answer: CarrierAnswer) => void): void
  closeAuthPage?(): void
}

export interface CrashPlugin {
  init(
    appId: string,
    isDebug: boolean,
    channel: string,
    versionName: string,
    versionCode: string,
    userId: string,
    answer: Done,
  ): void
  setUserId(userId: string, answer: Done): void
  setAppInfo(channel: string, versionName: string, versionCode: string, answer: Done): void
  log(level: 'i' | 'w' | 'e', tag: string, text: string): void
  reportCaughtException(message: string, stack: string, extra: string, answer: Done): void
  putUserData(key: string, value: string, answer: Done): void
  /** Ends the app like a native crash. */
  testJavaCrash(): void
  /** Blocks the app. */
  testAnr(): void
}

/**
 * Modules that return the advertising identifier: 16 to 64 letters, digits, "-" or "_". Each has one of these methods,
 * which calls back or returns it.
 */
export type IdentifierModule = Partial<
  Record<'getOAID' | 'getOaid' | 'getOaId' | 'getDeviceOAID', (answer: (value: unknown) => void) => unknown>
>

export interface PushMessage {
  /** `action` "navigate" opens a `page`, by its route and query. "switchTab" does nothing yet. */
  custom?: { action?: string; params?: { page?: string; tab?: string } }
}

/**
 * Report a "message" or "click" only when the user has tapped it: the app opens its page at once. The tap that has started
 * the app is reported as soon as somebody listens.
 */
export type PushPluginEvent =
  { type: 'token'; data: { deviceToken?: string } } | { type: 'message' | 'click'; data: PushMessage }

export interface PushPlugin {
  /** `addListener` may come before. */
  initSdk(answer: Done): void
  onAppStart?(): void
  getDeviceToken(answer: (answer: { success: boolean; deviceToken?: string }) => void): void
  addListener?(listener: (event: PushPluginEvent) => void): void
  setBadge(count: number, answer: Done): void
  getAppChannel?(answer: (channel: string) => void): void
}

export interface ScreenGuard {
  /** Also for the app's picture in the list of running apps. If you reload the page yourself, allow screenshots first. */
  forbidScreenshots(isForbidden: boolean): void
}

export interface SpeechEvent {
  /** "start" follows each `start()`, also after a pause. */
  typeName?: 'start' | 'stop' | 'partial_result' | 'final_result' | 'error'
  /** The words since the last "start" or "final_result" are in `result[0].text`. Some phones send this as JSON text. */
  data?: { result?: { text?: string }[] } | string
}

export interface SpeechPlugin {
  init(
    request: { appId: string; token: string; cluster: string; uid: string },
    answer: (answer: { success: boolean; msg?: string }) => void,
  ): void
  /** It reports by the native event "onAsrEvent", and stops by itself at a pause. */
  start(): void
  /** Ends with the last words. */
  finishTalking?(): void
  stop?(): void
  /** Ends without them. */
  cancel?(): void
  destroy?(): void
}
