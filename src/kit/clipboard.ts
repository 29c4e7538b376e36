import { controlledAsync, KitFailure } from './controls'

const failing = (operation: string) => (error: unknown) => {
  throw new KitFailure(`${operation}:fail ${String(error)}`)
}

/** A browser refuses whoever reads without the focus, which comes a moment after the app is in front again. */
async function focus(): Promise<void> {
  if (document.hasFocus()) return
  await new Promise((focused) => window.addEventListener('focus', focused, { once: true }))
}

export const clipboard = {
  read: controlledAsync('clipboard.read', async (): Promise<string> => {
    await focus()
    return navigator.clipboard.readText().catch(failing('getClipboardData'))
  }),
  /** Shows no toast of its own. */
  write: controlledAsync('clipboard.write', async (text: string): Promise<void> =>
    navigator.clipboard.writeText(text).catch(failing('setClipboardData')),
  ),
}
