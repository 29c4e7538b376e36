import { controlledAsync, KitFailure } from './controls'

const failing = (operation: string) => (error: unknown) => {
  throw new KitFailure(`${operation}:fail ${String(error)}`)
}

/** Browsers allow reading only with the focus, which returns a moment after the app. */
async function waitForFocus(): Promise<void> {
  if (document.hasFocus()) return
  await new Promise((focused) => window.addEventListener('focus', focused, { once: true }))
}

export const clipboard = {
  /** Browsers may ask the user first, which needs a tap. */
  async canReadUnasked(): Promise<boolean> {
    const permission = { name: 'clipboard-read' as PermissionName }
    const status = await navigator.permissions?.query(permission).catch(() => undefined)
    return status?.state === 'granted'
  },
  read: controlledAsync('clipboard.read', async (): Promise<string> => {
    await waitForFocus()
    return navigator.clipboard.readText().catch(failing('getClipboardData'))
  }),
  /** Shows no toast of its own. */
  write: controlledAsync('clipboard.write', async (text: string): Promise<void> =>
    navigator.clipboard.writeText(text).catch(failing('setClipboardData')),
  ),
}
