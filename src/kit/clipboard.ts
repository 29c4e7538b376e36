import { controlledAsync, KitFailure } from './controls'

const failing = (operation: string) => (error: unknown) => {
  throw new KitFailure(`${operation}:fail ${String(error)}`)
}

export const clipboard = {
  read: controlledAsync('clipboard.read', async (): Promise<string> =>
    navigator.clipboard.readText().catch(failing('getClipboardData')),
  ),
  /** Shows no toast of its own. */
  write: controlledAsync('clipboard.write', async (text: string): Promise<void> =>
    navigator.clipboard.writeText(text).catch(failing('setClipboardData')),
  ),
}
