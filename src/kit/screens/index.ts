import './screens.css'
import { type Component, createApp } from 'vue'
import { openLayer } from '../layers'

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
      app.unmount()
      dialog.remove()
      endLayer()
      resolve(answer)
    }
    const app = createApp(screen, { ...props, onAnswer: end })
    dialog.addEventListener('cancel', () => end())
    signal?.addEventListener('abort', () => end(), { once: true })
    document.body.append(dialog)
    app.mount(dialog)
    dialog.showModal()
    const endLayer = openLayer({ close: end })
  })
}
