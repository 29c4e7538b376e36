import * as dialogs from '@/kit/dialogs'
import type { Page } from '@/kit/pages'
import { isAppOrWebPage } from './engine'

const ACCENT = 'var(--color-accent-deep)'

/** All toasts, loading indicators and simple dialogs of the app go through here. */
export const toastHelper = {
  showToast: (options: dialogs.ToastOptions): void =>
    dialogs.showToast({ mask: true, duration: 1000, ...options }),
  /** Tells why nothing happens, and returns false: `return toastHelper.refuse('请输入标题')`. */
  refuse(title: string): false {
    toastHelper.showToast({ title })
    return false
  },
  hideToast: dialogs.hideToast,
  /**
   * For the page on top, or for `page`. With `mask` that page takes no taps meanwhile. Returns the function that ends
   * it.
   */
  showLoading: (title = '加载中...', mask = true, page?: Page) => dialogs.showLoading({ title, mask, page }),
  showModal: (options: dialogs.ModalOptions) =>
    dialogs.showModal({ ...options, ...(isAppOrWebPage() && { confirmColor: ACCENT }) }),
}
