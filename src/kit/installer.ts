import { askPlugin, tellPlugin } from './ask-plugin'
import { controlled, controlledAsync, KitFailure } from './controls'
import { files } from './files'
import { plugin } from './plugins'

const INSTALL_TIMEOUT = 120_000

const install = (method: 'installResources' | 'installApp') =>
  controlledAsync(`installer.${method}`, async (path: string): Promise<void> => {
    const file = new File([await files.read(path)], path.split('/').at(-1)!)
    const answer = await askPlugin('app-installer', method, [file], INSTALL_TIMEOUT)
    if (!answer?.success) throw new KitFailure(`${method}:fail ${answer?.message ?? 'no answer'}`)
  })

/** Installs new versions of the app. A browser can't; a phone's shell does it by its plugin. */
export const installer = {
  isAvailable: controlled('installer.isAvailable', () => plugin('app-installer') !== undefined),
  /** Replaces the app's pages and scripts. They run after a restart. */
  installResources: install('installResources'),
  /** Android: opens the system's installer, which replaces the whole app. */
  installApp: install('installApp'),
  /** Android: whether the user lets this app open the installer. */
  isAllowed: async () => (await askPlugin('app-installer', 'isAllowed', [])) ?? true,
  openSettings: () => tellPlugin('app-installer', 'openSettings'),
}
