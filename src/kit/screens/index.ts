import './screens.css'
import { type Component, createApp } from 'vue'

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

/** What lies over the app's pages, the latest last, each as the way to end it. */
const layers = new Set<() => void>()

/** While something lies over the pages, the back key ends that and no page hears of it. Answers how to hand it back. */
export function takeBackKey(onBack: () => void): () => void {
  layers.add(onBack)
  return () => void layers.delete(onBack)
}

/** False when the pages themselves are in front. */
export function closeTopLayer(): boolean {
  const close = [...layers].at(-1)
  close?.()
  return close !== undefined
}

/** Leaves nothing over the pages: questions stay unanswered, pictures close. */
export const closeLayers = (): void => [...layers].reverse().forEach((close) => close())
