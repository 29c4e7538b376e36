import type { ToastType } from 'vant/es/toast'
import { shallowReactive, shallowRef, watch } from 'vue'
import { controlled, controlledAsync, trace } from './controls'
import { runIntercepted } from './interceptors'
import { height as keyboardHeight } from './keyboard'
import { areLayersAllowed, openLayer } from './layers'
import { isPageAllowed, type Page, topPage } from './pages/stack'

let widgets: typeof import('./dialog-widgets') | undefined
/** Their code comes after the first page, or with the first dialog. */
export async function loadDialogs() {
  return (widgets = await import('./dialog-widgets'))
}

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
  /** Shown while someone types: lies on the page's title instead of the fields. */
  isOnTitle?: boolean
}

/** For screen readers. Vant passes them on, though its types don't know them. */
const TOAST_ROLE: object = { role: 'alert' }
const DIALOG_ROLE: object = { 'aria-modal': true }

let toast: Message | undefined
let toastEnd: ReturnType<typeof setTimeout> | undefined
/**
 * The toast and all running indicators, the newest last. An indicator shows only while its page is on top, and not
 * behind the app lock.
 */
const messages = shallowReactive(new Set<Message>())
const isOnTop = ({ page }: Message) => page === topPage() && (!page || isPageAllowed(page))
const shown = () => [...messages].findLast((message) => message === toast || isOnTop(message))
const isMasked = () => areLayersAllowed() && [...messages].some((message) => message.mask && isOnTop(message))

watch([shown, isMasked], async () => {
  // At once: the lock draws no frame with a closing toast. What opens waits, so that a page is painted first.
  if (!shown()) return widgets?.closeToast()
  const { showToast, closeToast } = await loadDialogs()
  const message = shown()
  if (!message) return closeToast()
  const { title, type, isOnTitle } = message
  const className = isOnTitle ? 'is-on-title' : ''
  showToast({ ...TOAST_ROLE, message: title, type, className, forbidClick: isMasked(), duration: 0 })
})

export const showToast = controlled('dialogs.showToast', (options: ToastOptions): void => {
  runIntercepted('showToast', options, {}, () => {
    trace('toast', options.title)
    hideToast()
    const message: Message = {
      ...options,
      type: options.icon === 'success' ? 'success' : 'text',
      page: topPage(),
      isOnTitle: options.icon !== 'success' && keyboardHeight() > 0,
    }
    toast = message
    messages.add(message)
    const startTimer = () => {
      if (toast === message) toastEnd = setTimeout(hideToast, options.duration ?? 1500)
    }
    loadDialogs().then(startTimer, startTimer)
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

const LONGER_THAN_A_LINE = /[^，。？！；：、,]{18}/
/** The class for a question whose lines can end after punctuation. With a longer part it breaks anywhere. */
export const questionClass = (text = ''): string => (LONGER_THAN_A_LINE.test(text) ? '' : 'short-text')

interface ModalAnswer {
  confirm: boolean
  cancel: boolean
  /** Only if the left button was tapped: a modal that was closed is cancelled, but not answered. */
  isDeclined?: true
}

const CLOSED: ModalAnswer = { confirm: false, cancel: true }

const modal = shallowRef<{ options: ModalOptions; answer: (given: ModalAnswer) => void }>()

watch(modal, async () => {
  const { showDialog, closeDialog } = await loadDialogs()
  if (!modal.value) return closeDialog()
  const { options, answer } = modal.value
  showDialog({
    ...DIALOG_ROLE,
    title: options.title,
    message: options.content,
    className: questionClass(options.content),
    showCancelButton: options.showCancel ?? true,
    confirmButtonText: options.confirmText ?? '确定',
    cancelButtonText: options.cancelText ?? '取消',
    confirmButtonColor: options.confirmColor,
    closeOnPopstate: false,
  }).then(
    () => answer({ confirm: true, cancel: false }),
    () => answer({ ...CLOSED, isDeclined: true }),
  )
})

/**
 * The back key cancels a modal, and so do the lock and the next modal. One whose code can't be loaded is neither
 * confirmed nor cancelled.
 */
export const showModal = controlledAsync('dialogs.showModal', async (options: ModalOptions) => {
  trace('modal', options.title ?? '', { content: options.content })
  if (!areLayersAllowed()) return CLOSED
  modal.value?.answer(CLOSED)
  let endLayer = () => {}
  const given = await new Promise<ModalAnswer>((resolve) => {
    const answer = (given: ModalAnswer) => {
      modal.value = undefined
      resolve(given)
    }
    // The back key doesn't close a question that isn't drawn yet. The lock does.
    const close = () => (widgets || !areLayersAllowed()) && answer(CLOSED)
    endLayer = openLayer({ close })
    modal.value = { options, answer }
    loadDialogs().catch(() => answer({ confirm: false, cancel: false }))
  })
  endLayer()
  return given
})

export const vibrateShort = controlled('dialogs.vibrateShort', (): void => void navigator.vibrate?.(15))
