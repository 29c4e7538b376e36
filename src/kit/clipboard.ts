import { controlledAsync, KitFailure } from './controls'

const failing = (operation: string) => (error: unknown) => {
  throw new KitFailure(`${operation}:fail ${String(error)}`)
}

/** Browsers allow reading only with the focus, which returns a moment after the app. */
async function waitForFocus(): Promise<void> {
  if (document.hasFocus()) return
  await new Promise((focused) => window.addEventListener('focus', focused, { once: true }))
}

/** Until a finger is lifted. False if the user leaves the app before: he may copy something else there. */
function nextTap(): Promise<boolean> {
  const ending = new AbortController()
  const options = { capture: true, signal: ending.signal }
  return new Promise<boolean>((answer) => {
    for (const event of ['touchend', 'click']) addEventListener(event, () => answer(true), options)
    addEventListener('touchcancel', () => answer(false), options)
    document.addEventListener('visibilitychange', () => answer(false), options)
  }).finally(() => ending.abort())
}

/** Safari writes only at a tap. What comes during a long press, or after a call, is written when a finger is lifted. */
async function write(text: string): Promise<void> {
  await navigator.clipboard.writeText(text).catch(async (error) => {
    if (!(await nextTap())) throw error
    await write(text)
  })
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
    write(text).catch(failing('setClipboardData')),
  ),
}
