/**
 * Only the newest window runs the app: two would overwrite each other's data. The older ones stop until they are
 * touched.
 */
const LOCK_NAME = 'mivra'
const STOPPED_REASON = 'mivra:stopped'

export async function becomeTheOnlyWindow(): Promise<void> {
  const reason = sessionStorage.getItem(STOPPED_REASON)
  if (reason) await waitForTouch(reason)
  sessionStorage.removeItem(STOPPED_REASON)
  const whileRunning = () => new Promise<never>(() => {})
  // Rejected as soon as another window takes the lock.
  navigator.locks
    ?.request(LOCK_NAME, { steal: true }, whileRunning)
    .catch(() => stopUntilTouched('Mivra 已在另一个窗口打开，轻触回到这里'))
}

/** Stops the app and shows the reason until the user touches the window. */
export function stopUntilTouched(reason: string): void {
  sessionStorage.setItem(STOPPED_REASON, reason)
  location.reload()
}

function waitForTouch(reason: string): Promise<void> {
  const button = document.createElement('button')
  button.className = 'stopped-window'
  button.textContent = reason
  document.getElementById('splash')!.append(button)
  return new Promise((resolve) => {
    button.addEventListener('click', () => {
      button.remove()
      resolve()
    })
  })
}
