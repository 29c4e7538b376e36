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

  /** A navigation that comes late waits while another page covers this one, and is dropped when this one has gone. */
  const leave = (navigate: () => boolean) => void insist(() => isInFront() && navigate(), isOpen)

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
