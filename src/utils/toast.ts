import * as dialogs from '@/kit/dialogs'
import { isAppOrWebPage } from './engine'

const MAX_LINE_LENGTH = 10
const ACCENT = '#19D1AC'
const DEFAULT_COLOUR = '#007AFF'

const withLineBreaks = (title: string) =>
  title.length > MAX_LINE_LENGTH && !title.includes('\n')
    ? title.replace(/(.{7}[，。、！？]?)(?=.)/gu, '$1\r\n')
    : title

/** All toasts, loading indicators and simple dialogs of the app go through here. */
export const toastHelper = {
  showToast: ({ title, ...options }: dialogs.ToastOptions): void =>
    dialogs.showToast({ mask: true, duration: 1000, ...options, title: withLineBreaks(title) }),
  hideToast: dialogs.hideToast,
  /** With `mask` the page takes no taps meanwhile. */
  showLoading: (title = '加载中...', mask = true): void => dialogs.showLoading({ title, mask }),
  hideLoading: dialogs.hideLoading,
  showModal: (options: dialogs.ModalOptions) =>
    dialogs.showModal({
      confirmColor: DEFAULT_COLOUR,
      ...options,
      ...(isAppOrWebPage() && { confirmColor: ACCENT }),
    }),
}
