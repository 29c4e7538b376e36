import { pageList } from '@/kit/pages'
import { toastHelper } from '../toast'
import { navigateBackWithFallback } from './index'

/** Closes the pages on which an heir reads what was left to him. Returns false if there are none. */
export function leaveInheritedPages(): boolean {
  const pages = pageList()
  const first = pages.findIndex(({ route }) => route === 'pages/inherit-home/index')
  return first >= 0 && navigateBackWithFallback({ delta: pages.length - first, scope: 'app' })
}

/** The owner has taken it back meanwhile. */
export function endInheritedPages(): void {
  if (leaveInheritedPages()) toastHelper.showToast({ title: '继承授权已失效' })
}
