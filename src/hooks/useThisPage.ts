import { getCurrentScope, onScopeDispose } from 'vue'
import { onHide, onShow } from '@/kit/pages'
import { insist } from '@/utils/navigation/insist'
import { toastHelper } from '@/utils/toast'

/** What a page starts ends with it, and never touches another page. */
export function useThisPage() {
  const life = getCurrentScope()!
  let isCovered = false
  let waits = 0
  onHide(() => (isCovered = true))
  onShow(() => (isCovered = false))
  onScopeDispose(() => waits && toastHelper.hideLoading())

  const isOpen = () => life.active
  const isInFront = () => isOpen() && !isCovered

  /**
   * Leaves this page by the given navigation, and tries until it has left: `leave(guardedReLaunch, { url })`. While
   * another page covers this one it waits; when this one has gone it ends.
   */
  const leave = <const Options extends object>(navigate: (options: Options) => boolean, options: Options) =>
    void insist((told: Options) => isInFront() && navigate(told), options, isOpen)

  /** Shows the indicator meanwhile. Nothing comes back to a page that has gone. */
  async function waitFor<T>(title: string, answer: Promise<T>): Promise<T | undefined> {
    waits++
    toastHelper.showLoading(title)
    try {
      const value = await answer
      return isOpen() ? value : undefined
    } finally {
      if (--waits === 0 && isOpen()) toastHelper.hideLoading()
    }
  }

  return { isOpen, isInFront, leave, waitFor }
}
