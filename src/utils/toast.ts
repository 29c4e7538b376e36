import * as dialogs from '@/kit/dialogs'
import { isAppOrWebPage } from './engine'

const LONG_TITLE = 10
const ACCENT = '#19D1AC'
const PLAIN_COLOUR = '#007AFF'

const inShortLines = (title: string) =>
  title.length > LONG_TITLE && !title.includes('\n') ? title.replace(/(.{7})(?=.)/gu, '$1\r\n') : title

/** The one way in which the app's own code shows short messages, the loading indicator and simple dialogs. */
export const toastHelper = {
  showToast: ({ title, ...options }: dialogs.ToastOptions): void =>
    dialogs.showToast({ mask: true, duration: 1000, ...options, title: inShortLines(title) }),
  hideToast: dialogs.hideToast,
  showLoading: (title = '加载中...'): void => dialogs.showLoading({ title, mask: true }),
  hideLoading: dialogs.hideLoading,
  showModal: (options: dialogs.ModalOptions) =>
    dialogs.showModal({
      confirmColor: PLAIN_COLOUR,
      ...options,
      ...(isAppOrWebPage() && { confirmColor: ACCENT }),
    }),
}
