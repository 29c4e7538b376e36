import type { AppInstaller } from '@contract/shell'
import { restart, whileAppHidden } from '../app'
import { openAppSettings } from '../permissions'
import { showScreen } from '../screens'
import { reportVersion } from '../system'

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
