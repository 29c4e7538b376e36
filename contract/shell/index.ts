import type { AnimationPlugin, GestureBindingPlugin } from './motion'
import type * as phone from './phone'
import type * as pickers from './pickers'
import type { DownloadReport, LocalPath, TaskSnapshot, UploadEnginePlugin } from './uploads'

export type * from './motion'
export type * from './phone'
export type * from './pickers'
export type * from './uploads'

/**
 * What the phone's shell offers the app.
 *
 * - It serves the files of `npm run build` at the root of a secure origin, always the same one and never "file:", to an
 *   upright web view of Chrome 108 or iOS 15.4 or later, whose user agent tells the phone's system, such as "Android 14"
 *   or "iPhone OS 17_5".
 * - Before the first script it sets `mivraSettings`, `mivraShell`, and what its web view lacks or refuses of
 *   `Notification`, `navigator.clipboard`, `navigator.share` and `navigator.canShare`.
 * - It lets through what the web has itself: file choosers, and questions for camera, microphone, place and
 *   notifications.
 * - It plays videos within the page. An iPhone's web view does so only with `allowsInlineMediaPlayback`: else a story's
 *   video fills the screen as soon as the story opens.
 * - The page hears by "visibilitychange" that the app goes or returns: else it never locks. A question of the system
 *   doesn't count.
 * - The back key runs `history.back()` in the page: the web view's own "back" skips what opened before the first touch.
 *   The history begins with the app. `window.close()` ends the app: web views may need one from the shell.
 * - `window.open` opens another app, and returns null if nothing has opened. A link with `download` saves a file for the
 *   user, a picture in his album. Both may get a "blob:…" address, which only a script of the page can load.
 *
 * Every part of the shell may be missing, also a single method. The build has its own "animation", "gesture-binding",
 * "picture-selector", "native-upload-engine" and "UniConfirmDialogModule": a plugin of the shell replaces one as a
 * whole. Dates can be chosen without a plugin; what needs another one can't be done without it.
 *
 * A method answers once, by its last argument: within a second, unless the user has to act or files are copied. After a
 * cancel the list is empty or the answer says so; only "UniDatePickerModule" says nothing. A plugin asks the user by
 * itself for the access that it needs. Sizes are in bytes, times in ms.
 */
export interface Shell {
  plugins?: { [Name in keyof Plugins]?: Partial<Plugins[Name]> }
  /**
   * Without them no speech is heard. Downloads by your own "native-upload-engine" never end, and long uploads only when
   * the user returns.
   */
  events?: Partial<NativeEventTarget>
  /** Opens the app's page in the phone's settings, where the user can change permissions. */
  openSettings?(): void
  /**
   * Where the web view can load a file that a plugin has named or saved, also by `fetch`; '' if there is none. Drafts keep
   * such paths: they must still lead to the file after an update, though that moves an iPhone's folders.
   */
  addressOf?(path: LocalPath): string
}

declare global {
  interface Window {
    mivraShell?: Shell
    /** In place of the build's settings, there without `VITE_`: see README, "Settings". */
    mivraSettings?: Record<string, string>
  }
}

export interface Plugins {
  animation: AnimationPlugin
  /** Android. */
  'app-installer': phone.AppInstaller
  'biometric-auth': phone.BiometricAuthPlugin
  'Bugly-Crash': phone.CrashPlugin
  /** Android. */
  'calendar-provider': phone.CalendarProvider
  /** Best left to the build, which knows its expressions. */
  'gesture-binding': GestureBindingPlugin
  'native-upload-engine': UploadEnginePlugin
  /**
   * Both systems need `consumeDidBackgroundDuringPicker`. With the build's own "native-upload-engine" the rest only
   * serves for profile pictures on an iPhone.
   */
  'picture-selector': pickers.PictureSelectorPlugin
  'screen-guard': phone.ScreenGuard
  'Tencent-Login': phone.CarrierLoginPlugin
  'Umeng-Push': phone.PushPlugin
  'Uni-Asr': phone.SpeechPlugin
  /** iOS. */
  'Uni-Calendar': phone.CalendarPlugin
  /** iOS. Only beside an own "native-upload-engine". */
  'Uni-FilePicker': pickers.FilePickerPlugin
  UniConfirmDialogModule: pickers.ConfirmDialogPlugin
  UniDatePickerModule: pickers.DatePickerPlugin
  /** Only the first of these three that is there is asked. */
  VarnelDeviceModule: phone.IdentifierModule
  UniOAIDModule: phone.IdentifierModule
  UniDeviceInfoModule: phone.IdentifierModule
}

/** The native events, and what each one carries. */
export interface NativeEvents {
  onAsrEvent: phone.SpeechEvent
  /** Only noted in the log. */
  onLoginEvent: { typeName?: string }
  /** Nobody listens to this yet, nor to "native-download-state". */
  'native-upload-task-created': TaskSnapshot
  'native-upload-state': TaskSnapshot
  'native-upload-progress': TaskSnapshot
  'native-upload-complete': TaskSnapshot
  'native-upload-error': TaskSnapshot
  'native-upload-cancelled': TaskSnapshot
  'native-download-state': DownloadReport
  'native-download-progress': DownloadReport
  'native-download-complete': DownloadReport
  'native-download-error': DownloadReport
  'native-download-cancelled': DownloadReport
}

type Listen = <Name extends keyof NativeEvents>(
  name: Name,
  listener: (payload: NativeEvents[Name]) => void,
) => void

export interface NativeEventTarget {
  addEventListener: Listen
  removeEventListener: Listen
}
