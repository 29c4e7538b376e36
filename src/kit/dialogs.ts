import 'vant/es/dialog/style/index'
import 'vant/es/toast/style/index'
import './dialogs.css'
// Not from "vant": the app would load all its parts at the start.
import { closeDialog, showDialog } from 'vant/es/dialog'
import { closeToast, showToast as showVantToast, type ToastType } from 'vant/es/toast'
import { shallowReactive, watch } from 'vue'
import { controlled, controlledAsync, trace } from './controls'
import { runIntercepted } from './interceptors'
import { areLayersAllowed, openLayer } from './layers'
import { type Page, topPage } from './pages/stack'

export interface ToastOptions {
  title: string
  icon?: 'none' | 'success'
  mask?: boolean
  duration?: number
}

interface Message extends ToastOptions {
  type: ToastType
  /** With `mask` this page takes no taps. */
  page?: Page
}

let toast: Message | undefined
let toastEnd: ReturnType<typeof setTimeout> | undefined
/** The toast and all running indicators, the newest last. An indicator shows only while its page is on top. */
const messages = shallowReactive(new Set<Message>())
const isOnTop = ({ page }: Message) => page === topPage()
const shown = () => [...messages].findLast((message) => message === toast || isOnTop(message))
const isMasked = () => areLayersAllowed() && [...messages].some((message) => message.mask && isOnTop(message))

watch([shown, isMasked], ([message, forbidClick]) => {
  if (message) showVantToast({ message: message.title, type: message.type, forbidClick, duration: 0 })
  else closeToast()
})

export const showToast = controlled('dialogs.showToast', (options: ToastOptions): void => {
  runIntercepted('showToast', options, {}, () => {
    trace('toast', options.title)
    hideToast()
    toast = { ...options, type: options.icon === 'success' ? 'success' : 'text', page: topPage() }
    messages.add(toast)
    toastEnd = setTimeout(hideToast, options.duration ?? 1500)
  })
})

export function hideToast(): void {
  clearTimeout(toastEnd)
  if (toast) messages.delete(toast)
  toast = undefined
}

/** Shows a loading indicator, by default for the page on top. Returns the function that ends it. */
export const showLoading = controlled(
  'dialogs.showLoading',
  ({ page = topPage(), ...options }: Pick<Message, 'title' | 'mask' | 'page'>): (() => void) => {
    trace('loading', options.title)
    hideToast()
    const loading: Message = { ...options, type: 'loading', page }
    messages.add(loading)
    return () => void messages.delete(loading)
  },
)

export interface ModalOptions {
  title?: string
  content?: string
  showCancel?: boolean
  confirmText?: string
  cancelText?: string
  confirmColor?: string
}

let cancelShownModal = () => {}

/** The back key cancels a modal, and so does the next modal. One that can't be shown counts as cancelled. */
export const showModal = controlledAsync(
  'dialogs.showModal',
  async ({
    title,
    content,
    showCancel = true,
    confirmText = '确定',
    cancelText = '取消',
    confirmColor,
  }: ModalOptions) => {
    trace('modal', title ?? '', { content })
    if (!areLayersAllowed()) return { confirm: false, cancel: true }
    cancelShownModal()
    let endLayer = () => {}
    const confirm = await new Promise<boolean>((answer) => {
      cancelShownModal = () => {
        closeDialog()
        answer(false)
      }
      endLayer = openLayer({ close: cancelShownModal })
      showDialog({
        title,
        message: content,
        showCancelButton: showCancel,
        confirmButtonText: confirmText,
        cancelButtonText: cancelText,
        confirmButtonColor: confirmColor,
        closeOnPopstate: false,
      }).then(
        () => answer(true),
        () => answer(false),
      )
    })
    endLayer()
    return { confirm, cancel: !confirm }
  },
)

export const vibrateShort = controlled('dialogs.vibrateShort', (): void => void navigator.vibrate?.(15))
