import './screens.css'
import { type Component, createApp } from 'vue'
import { openLayer } from '../layers'

/**
 * Shows a phone screen that browsers lack. Resolves with the user's choice, or undefined after the back key or
 * Escape.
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
