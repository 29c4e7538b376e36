/** Maximum time, in ms, and distance, in px, between the taps of a double tap. */
const MAX_TIME = 300
const MAX_DISTANCE = 30

interface Point {
  clientX: number
  clientY: number
}

/** Where the last finger was put down. */
let lastDown: Point = { clientX: 0, clientY: 0 }
let ignored = { at: lastDown, until: 0 }

/**
 * Call it when a tap has opened or closed something: the second tap of a double tap then does nothing. Scrolls and
 * taps elsewhere work.
 */
export function ignoreSecondTap(): void {
  ignored = { at: lastDown, until: performance.now() + MAX_TIME }
}

const isNear = ({ clientX, clientY }: Point) =>
  Math.hypot(clientX - ignored.at.clientX, clientY - ignored.at.clientY) < MAX_DISTANCE

function stopSecondTap(event: MouseEvent | TouchEvent): void {
  const point = 'changedTouches' in event ? event.changedTouches[0]! : event
  if (performance.now() > ignored.until || !event.isTrusted || !isNear(lastDown) || !isNear(point)) return
  event.stopImmediatePropagation()
  // Also keeps the focus where it is, and with it the keyboard.
  if (event.cancelable) event.preventDefault()
}

addEventListener('pointerdown', (event) => (lastDown = event), { capture: true })
for (const name of ['touchend', 'mousedown', 'click'] as const)
  addEventListener(name, stopSecondTap, { capture: true })
