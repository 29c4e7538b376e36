import { createApp, type Component } from 'vue'
import './screens.css'

/**
 * Screens of the phone itself, drawn where a browser has none: they lie over everything that the app draws, look
 * like no part of it, and end with the person's answer; the back key and Escape answer nothing.
 */
export async function showScreen<Answer = void>(
  load: () => Promise<{ default: Component }>,
  props: Record<string, unknown> = {},
  signal?: AbortSignal,
): Promise<Answer | undefined> {
  const { default: screen } = await load()
  return new Promise((resolve) => {
    const dialog = document.createElement('dialog')
    dialog.className = 'phone-screen'
    const end = (answer?: Answer) => {
      if (!dialog.isConnected) return
      releaseBackKey()
      app.unmount()
      dialog.remove()
      resolve(answer)
    }
    const app = createApp(screen, { ...props, onAnswer: end })
    const releaseBackKey = takeBackKey(end)
    dialog.addEventListener('cancel', () => end())
    signal?.addEventListener('abort', () => end(), { once: true })
    document.body.append(dialog)
    app.mount(dialog)
    dialog.showModal()
  })
}

/** While something of the phone's own lies over the app, the back key closes that and no page hears of it. */
export function takeBackKey(onBack: () => void): () => void {
  const take = (event: PopStateEvent) => {
    event.stopImmediatePropagation()
    history.pushState('app', '')
    onBack()
  }
  window.addEventListener('popstate', take, { capture: true })
  return () => window.removeEventListener('popstate', take, { capture: true })
}
