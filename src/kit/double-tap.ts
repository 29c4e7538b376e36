/** Maximum time from the first touch of a double tap to the second, in ms, and maximum distance of its taps, in px. */
const MAX_TIME = 400
const MAX_DISTANCE = 30

/** `time` for `ignoreSecondTap` where a second tap would delete or overwrite something, in ms. */
export const SLOW_SECOND_TAP = 1000

/**
 * The last finger that was put down, and the last one before something opened or closed. From `end` on, a tap at the same
 * place is a new one.
 */
let last = { x: 0, y: 0, at: -MAX_TIME, isMouse: false, end: 0 }
let first = last
/** When the last finger was lifted. */
let liftedAt = 0

/**
 * Call it when something opens or closes: the second tap of a double tap then does nothing, and neither does a finger
 * that is still down, as after a long press. Scrolls and taps elsewhere work. `time`, in ms, is for a longer pause between
 * the two.
 */
export function ignoreSecondTap(time = 0): void {
  first = last
  first.end = Math.max(first.end, Math.min(liftedAt, performance.now()) + time)
  if (first.isMouse) blockMouse()
}

let removedAt = -MAX_TIME

/**
 * To be called by a tap that removes an entry: the next one slides under the finger. Returns false for the second tap of
 * a double tap, which must remove nothing.
 */
export function beginRemoval(): boolean {
  // Of a slow double tap only the second touch comes in time, not its click.
  const tappedAt = last.at > removedAt ? last.at : performance.now()
  if (tappedAt - removedAt < MAX_TIME) return false
  removedAt = performance.now()
  // After the last entry something else slides there.
  ignoreSecondTap()
  return true
}

addEventListener(
  'pointerdown',
  ({ clientX: x, clientY: y, pointerType }) => {
    const at = performance.now()
    last = { x, y, at, isMouse: pointerType === 'mouse', end: at + MAX_TIME }
    liftedAt = Infinity
  },
  { capture: true },
)
for (const type of ['pointerup', 'pointercancel'])
  addEventListener(type, () => (liftedAt = performance.now()), { capture: true })
addEventListener(
  'touchend',
  (event) => {
    const isNear = Math.hypot(last.x - first.x, last.y - first.y) < MAX_DISTANCE
    const isSecond = isNear && last.at < first.end
    if (!event.cancelable || !(isSecond || last === first)) return
    // No click follows, and the keyboard stays open.
    event.preventDefault()
    event.stopImmediatePropagation()
  },
  { capture: true, passive: false },
)

const blocker = document.createElement('div')
blocker.addEventListener('mousedown', (event) => event.preventDefault())
let removal: ReturnType<typeof setTimeout> | undefined

/** For a mouse an element covers the place, so that automated tests wait until it has gone. */
function blockMouse(): void {
  const timeLeft = first.end - performance.now()
  if (timeLeft <= 0) return
  const [left, top] = [first.x - MAX_DISTANCE, first.y - MAX_DISTANCE]
  blocker.style.cssText = `position: fixed; left: ${left}px; top: ${top}px; z-index: 2147483647; padding: ${MAX_DISTANCE}px`
  // An open `dialog` element lies above everything outside it, whatever the z-index.
  const host = [...document.querySelectorAll('dialog[open]')].at(-1) ?? document.body
  host.append(blocker)
  clearTimeout(removal)
  removal = setTimeout(() => blocker.remove(), timeLeft)
}
