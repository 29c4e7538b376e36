import 'vant/es/dialog/style/index'
import 'vant/es/toast/style/index'
import './dialogs.css'
import { closeDialog, closeToast, showDialog, showToast as showVantToast, type ToastType } from 'vant'
import { controlled, controlledAsync, trace } from './controls'
import { runIntercepted } from './interceptors'
import { areLayersAllowed, openLayer } from './layers'

export interface ToastOptions {
  title: string
  icon?: 'none' | 'success'
  mask?: boolean
  duration?: number
}

/**
 * Toast and loading indicator share one element: a new one replaces the old one, but hiding one never hides the
 * other.
 */
let shown: 'toast' | 'loading' | undefined
let end: ReturnType<typeof setTimeout> | undefined

function show(kind: 'toast' | 'loading', type: ToastType, { title, mask = false }: ToastOptions): void {
  trace(kind, title)
  clearTimeout(end)
  shown = kind
  showVantToast({ message: title, type, forbidClick: mask && areLayersAllowed(), duration: 0 })
}

function hide(kind: 'toast' | 'loading'): void {
  if (shown !== kind) return
  shown = undefined
  closeToast()
}

export const showToast = controlled('dialogs.showToast', (options: ToastOptions): void => {
  runIntercepted('showToast', options, {}, () => {
    show('toast', options.icon === 'success' ? 'success' : 'text', options)
    end = setTimeout(hideToast, options.duration ?? 1500)
  })
})
export const hideToast = (): void => hide('toast')

export const showLoading = controlled(
  'dialogs.showLoading',
  (options: Pick<ToastOptions, 'title' | 'mask'>): void => show('loading', 'loading', options),
)
export const hideLoading = (): void => hide('loading')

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
