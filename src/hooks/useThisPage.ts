import { getCurrentScope } from 'vue'
import { isFree } from '@/kit/layers'
import { onHide, onShow, usePage } from '@/kit/pages'
import { retryFailed } from '@/kit/views/retry'
import { retryUntilAccepted } from '@/utils/navigation/retry-until-accepted'
import { toastHelper } from '@/utils/toast'

/** How often `showInTurn` looks, in ms. */
const TURN_DELAY = 200

/** For work that belongs to a page and must not affect other pages after it has closed. */
export function useThisPage() {
  const scope = getCurrentScope()!
  const page = usePage()
  let isCovered = false
  onHide(() => (isCovered = true))
  onShow(() => (isCovered = false))

  const isOpen = () => scope.active
  const isInFront = () => isOpen() && !isCovered

  /**
   * Leaves this page and retries until that has succeeded: `leave(guardedReLaunch, { url })`. Waits while another
   * page is on top; stops when this page has closed.
   */
  const leave = <const Options extends object>(navigate: (options: Options) => boolean, options: Options) =>
    void retryUntilAccepted(
      (guardedOptions: Options) => isInFront() && navigate(guardedOptions),
      options,
      isOpen,
    )

  /** For what no tap has asked for: calls `show` as soon as nothing else lies above this page. */
  function showInTurn(show: () => void): void {
    if (!isOpen()) return
    if (isFree(page)) show()
    else setTimeout(showInTurn, TURN_DELAY, show)
  }

  /**
   * Shows the loading indicator until the answer arrives; with `mask` the page takes no taps meanwhile. Returns
   * undefined if the page has closed.
   */
  async function waitFor<T>(title: string, answer: Promise<T>, mask = true): Promise<T | undefined> {
    const endLoading = toastHelper.showLoading(title, mask, page)
    try {
      const value = await answer
      if (isOpen()) return value
      // The page below has been seen before the answer, which may be lost.
      retryFailed()
      return undefined
    } finally {
      endLoading()
    }
  }

  return { isOpen, isInFront, leave, showInTurn, waitFor }
}
