/**
 * A phone runs an app once. Here the window opened last runs it and the others rest until they are touched: two runs
 * over one store would undo each other's writing, and a sign-out in one would leave the other open.
 */
const NAME = 'mivra'
const RESTS = 'mivra:rests'

export async function becomeTheOnlyWindow(): Promise<void> {
  const reason = sessionStorage.getItem(RESTS)
  if (reason) await touched(reason)
  sessionStorage.removeItem(RESTS)
  const whileRunning = () => new Promise<never>(() => {})
  // Refused as soon as another window takes over.
  navigator.locks
    ?.request(NAME, { steal: true }, whileRunning)
    .catch(() => rest('Mivra 已在另一个窗口打开，轻触回到这里'))
}

/** Ends this run; the next one begins when the person touches the window. */
export function rest(reason: string): void {
  sessionStorage.setItem(RESTS, reason)
  location.reload()
}

function touched(reason: string): Promise<void> {
  const button = document.createElement('button')
  button.className = 'resting'
  button.textContent = reason
  document.getElementById('splash')!.append(button)
  return new Promise((resolve) => {
    button.addEventListener('click', () => {
      button.remove()
      resolve()
    })
  })
}
