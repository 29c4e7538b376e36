import { bus } from '@/kit/bus'
import { pageList } from '@/kit/pages'
import { guardedReLaunch, navigateBackWithFallback } from '../navigation'

const HOME = 'pages/home/index'
const FALLBACK = '/pages/home/index?vaultFallbackTab=user'

/** Closes all vault pages: the home page, which is opened if it isn't there, shows the tab that leads to the vault. */
export function leaveVaultToUserTab(): void {
  bus.emit('global:switch-tab', 'user')
  const pages = pageList()
  const delta = pages.length - 1 - pages.findIndex(({ route }) => route === HOME)
  if (delta >= pages.length) guardedReLaunch({ url: FALLBACK })
  else if (delta) navigateBackWithFallback({ delta, fallbackUrl: FALLBACK })
}
