import type { Directive } from 'vue'

/**
 * Touches on an element. A mouse counts as a finger.
 *
 *   <li v-touch="{ start, move, end, longPress }" @click="open">
 *
 * - A tap is a plain `click`. It never follows a finger that moved or was claimed, but does follow a long press.
 * - The element gets all moves and the end of its finger, wherever they happen, also after it is rendered again.
 * - When a finger starts to scroll, its elements get `cancel`, or `end` if they have no `cancel`.
 * - `touch.claim()` stops the finger from scrolling and from reaching other elements. Call it in `move` for
 *   swipes, in `longPress` for drags.
 * - Of nested elements only the innermost gets the long press.
 * - Two fingers neither press nor swipe. Only a finger that an element has claimed goes on beside a second one.
 * - On a button or link inside the element a long press is a tap on that. What lies around it needs `answerTap`.
 * - A finger that stops a rolling list and rests there does nothing.
 */
export interface Touch {
  /** The element that listens, and the element inside it that was touched. */
  element: HTMLElement
  target: Element
  /** Position in the app's viewport, and distance from the start, in px. */
  x: number
  y: number
  dx: number
  dy: number
  claim(): void
}

export interface TouchHandlers {
  start?: (touch: Touch) => void
  move?: (touch: Touch) => void
  end?: (touch: Touch) => void
  cancel?: (touch: Touch) => void
  longPress?: (touch: Touch) => void
  /** How long a finger must stay still for a long press, in ms: 500 by default. */
  longPressDelay?: number
}

const LONG_PRESS_DELAY = 500
/** A finger within this distance from its start, in px, hasn't moved. */
export const STILL_DISTANCE = 10
/** A click comes at most this long after the finger is lifted, in ms. */
const CLICK_DELAY = 50
/** A list that scrolled within this time, in ms, is still rolling. */
const ROLLING_TIME = 100

/** The element that claimed the current finger, and whether an element waits for a long press. */
let claimedBy: Element | undefined
let hasLongPressTimer = false
/** Whether another finger has joined the current one. */
let hasSecondFinger = false
const resetTouch = ({ isPrimary }: PointerEvent) => {
  hasSecondFinger = !isPrimary
  if (!isPrimary) return
  claimedBy = undefined
  hasLongPressTimer = false
}
addEventListener('pointerdown', resetTouch, { capture: true })

let lastScroll: { list: Node; at: number } | undefined
addEventListener(
  'scroll',
  ({ target, timeStamp }) => {
    lastScroll = { list: target as Node, at: timeStamp }
  },
  { capture: true },
)
/** A mouse doesn't stop a list. */
const isRolling = ({ target, timeStamp, pointerType }: PointerEvent) =>
  pointerType !== 'mouse' &&
  lastScroll !== undefined &&
  timeStamp - lastScroll.at < ROLLING_TIME &&
  lastScroll.list.contains(target as Node)

// iOS draws `:active` only in a document that listens to touches.
document.addEventListener('touchstart', () => {}, { passive: true })

/** For elements outside a template. Returns a function that stops listening. */
export function listenToTouch(element: HTMLElement, handlers: () => TouchHandlers): () => void {
  const press = (event: PointerEvent) => follow(element, handlers, event)
  element.addEventListener('pointerdown', press)
  return () => element.removeEventListener('pointerdown', press)
}

function follow(element: HTMLElement, handlers: () => TouchHandlers, down: PointerEvent): void {
  if (!down.isPrimary || down.button !== 0) return
  let hasMoved = false
  let wasLong = false
  const target = down.target as Element
  // Not `[role='button']`: rows that contain buttons have it, and can be lifted.
  const button = target.closest("button, [role='link']")
  const isOnInnerButton = button !== element && element.contains(button)
  const at = ({ clientX: x, clientY: y }: PointerEvent): Touch => ({
    element,
    target,
    x,
    y,
    dx: x - down.clientX,
    dy: y - down.clientY,
    claim() {
      claimedBy = element
      // A second finger would scroll, and the browser would then cancel the first.
      addEventListener('touchmove', preventScroll, { passive: false })
    },
  })

  /** Whether the finger is no longer for this element. */
  const isTaken = () => (claimedBy ? claimedBy !== element : hasSecondFinger)

  let timer: ReturnType<typeof setTimeout> | undefined
  if (handlers().longPress && !hasLongPressTimer) {
    hasLongPressTimer = true
    const stopsList = isRolling(down)
    timer = setTimeout(() => {
      if (!element.isConnected || isTaken()) return
      // Lifting the finger must not click either.
      if (stopsList) return void (hasMoved = true)
      wasLong = true
      if (!isOnInnerButton) handlers().longPress?.(at(down))
    }, handlers().longPressDelay ?? LONG_PRESS_DELAY)
  }

  const move = (event: PointerEvent) => {
    if (event.pointerId !== down.pointerId) return
    if (isTaken()) return finish(event, 'cancel')
    const touch = at(event)
    if (!hasMoved && Math.hypot(touch.dx, touch.dy) > STILL_DISTANCE) {
      hasMoved = true
      clearTimeout(timer)
    }
    handlers().move?.(touch)
  }
  const lift = (event: PointerEvent) => {
    if (event.pointerId !== down.pointerId) return
    finish(event, 'end')
    if (hasMoved || claimedBy === element) swallowClick()
    else if (wasLong) ensureClick(event.target as HTMLElement)
  }
  const abort = (event: PointerEvent) => {
    if (event.pointerId === down.pointerId) finish(event, 'cancel')
  }
  const finish = (event: PointerEvent, how: 'end' | 'cancel') => {
    clearTimeout(timer)
    removeEventListener('pointermove', move)
    removeEventListener('pointerup', lift)
    removeEventListener('pointercancel', abort)
    if (claimedBy === element) removeEventListener('touchmove', preventScroll)
    const { end, cancel = end } = handlers()
    ;(how === 'end' ? end : cancel)?.(at(event))
  }
  addEventListener('pointermove', move)
  addEventListener('pointerup', lift)
  addEventListener('pointercancel', abort)
  handlers().start?.(at(down))
}

/**
 * For what lies around a button, inside an element that takes taps: `<span @click="answerTap">`. Browsers give a
 * finger's tap to the innermost element in reach that listens: without this, to the button.
 */
export const answerTap = (): void => {}

/** Some browsers send no click after a long press. */
function ensureClick(target: HTMLElement): void {
  const click = setTimeout(() => target.click(), CLICK_DELAY)
  addEventListener('click', () => clearTimeout(click), { capture: true, once: true })
}

/** A mouse clicks after a drag, and so does iOS after a long press without a move. */
function swallowClick(): void {
  const stop = (event: Event) => event.stopPropagation()
  addEventListener('click', stop, { capture: true, once: true })
  setTimeout(() => removeEventListener('click', stop, { capture: true }), CLICK_DELAY)
}

/** Listener for `touchmove`. It must be non-passive, because only those can stop a finger from scrolling. */
export const preventScroll = (event: Event): void => {
  if (claimedBy && event.cancelable) event.preventDefault()
}
const preventMenu = (event: Event) => event.preventDefault()
const handlersOf = new WeakMap<HTMLElement, TouchHandlers>()

export const vTouch: Directive<HTMLElement, TouchHandlers> = {
  beforeMount(element, { value }) {
    handlersOf.set(element, value)
    listenToTouch(element, () => handlersOf.get(element) ?? {})
    if (value.move) element.addEventListener('touchmove', preventScroll, { passive: false })
    if (value.longPress) element.addEventListener('contextmenu', preventMenu)
  },
  updated(element, { value }) {
    handlersOf.set(element, value)
  },
}
