import { restart, whileAppHidden } from '../app'
import { openAppSettings } from '../permissions'
import { showScreen } from '../screens'
import { reportVersion } from '../system'

type Done = (answer: { success: boolean; message?: string }) => void

/** A file is named after its version: "1.0.5.wgt". */
export interface AppInstaller {
  installResources(file: File, done: Done): void
  installApp(file: File, done: Done): void
  isAllowed(answer: (isAllowed: boolean) => void): void
  openSettings(): void
}

declare module '../plugins' {
  interface Plugins {
    'app-installer': AppInstaller
  }
}

const versionOf = ({ name }: File) => name.replace(/\.\w+$/, '')

/** Installs nothing: the app stays the same and only reports the new version. */
export const appInstaller = (): AppInstaller => ({
  installResources(file, done) {
    reportVersion(versionOf(file))
    done({ success: true })
  },
  async installApp(file, done) {
    done({ success: true })
    const load = () => import('../screens/InstallerScreen.vue')
    if (!(await whileAppHidden(() => showScreen<boolean>(load, { version: versionOf(file) })))) return
    reportVersion(versionOf(file))
    restart()
  },
  isAllowed: (answer) => answer(true),
  openSettings: openAppSettings,
})
