import type { Directive } from 'vue'

/**
 * Fingers on an element. On a desk the mouse counts as one.
 *
 *   <li v-touch="{ start, move, end, longPress }" @click="open">
 *
 * - A tap is a plain `click`. It never follows a finger that moved or was claimed, and does follow a long press.
 * - The element keeps its finger: it hears the moves and the end wherever they happen, also when it is redrawn.
 * - A finger that scrolls is lost to its elements: they hear `cancel`, or `end` where they have no `cancel`.
 * - `touch.claim()` keeps the finger from scrolling and from all other elements. Swipes claim it in `move`,
 *   drags in `longPress`.
 * - Of nested elements only the innermost hears a long press.
 */
export interface Touch {
  /** The element that listens, and the one in it where the finger came down. */
  element: HTMLElement
  target: Element
  /** Place in the app's viewport, and way since the start. */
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
  /** How long a finger rests before it counts as a long press, in ms: 500 by default. */
  longPressDelay?: number
}

const LONG_PRESS = 500
/** A finger this near to its start, in px, counts as still. */
const STILL = 10
/** By then, in ms, a lifted finger has given its click. */
const CLICK_DELAY = 50

/** Who claimed the finger that is down, and whether an element waits for its long press. */
let owner: Element | undefined
let isAwaited = false
const forget = ({ isPrimary }: PointerEvent) => {
  if (!isPrimary) return
  owner = undefined
  isAwaited = false
}
addEventListener('pointerdown', forget, { capture: true })

// iOS draws `:active` only in a document that listens to touches.
document.addEventListener('touchstart', () => {}, { passive: true })

/** For elements that a template cannot reach; answers how to stop. */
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
  const at = ({ clientX: x, clientY: y }: PointerEvent): Touch => ({
    element,
    target,
    x,
    y,
    dx: x - down.clientX,
    dy: y - down.clientY,
    claim() {
      owner = element
      // A second finger would scroll, and the engine then takes away the first.
      addEventListener('touchmove', keepStill, { passive: false })
    },
  })

  let timer: ReturnType<typeof setTimeout> | undefined
  if (handlers().longPress && !isAwaited) {
    isAwaited = true
    timer = setTimeout(() => {
      if (!element.isConnected || (owner && owner !== element)) return
      wasLong = true
      handlers().longPress?.(at(down))
    }, handlers().longPressDelay ?? LONG_PRESS)
  }

  const move = (event: PointerEvent) => {
    if (event.pointerId !== down.pointerId) return
    if (owner && owner !== element) return finish(event, 'cancel')
    const touch = at(event)
    if (!hasMoved && Math.hypot(touch.dx, touch.dy) > STILL) {
      hasMoved = true
      clearTimeout(timer)
    }
    handlers().move?.(touch)
  }
  const lift = (event: PointerEvent) => {
    if (event.pointerId !== down.pointerId) return
    finish(event, 'end')
    if (hasMoved || owner === element) swallowClick()
    else if (wasLong) ensureClick(event.target as HTMLElement)
  }
  const lose = (event: PointerEvent) => {
    if (event.pointerId === down.pointerId) finish(event, 'cancel')
  }
  const finish = (event: PointerEvent, how: 'end' | 'cancel') => {
    clearTimeout(timer)
    removeEventListener('pointermove', move)
    removeEventListener('pointerup', lift)
    removeEventListener('pointercancel', lose)
    if (owner === element) removeEventListener('touchmove', keepStill)
    const { end, cancel = end } = handlers()
    ;(how === 'end' ? end : cancel)?.(at(event))
  }
  addEventListener('pointermove', move)
  addEventListener('pointerup', lift)
  addEventListener('pointercancel', lose)
  handlers().start?.(at(down))
}

/** Some engines give no click to a finger that pressed long. */
function ensureClick(target: HTMLElement): void {
  const click = setTimeout(() => target.click(), CLICK_DELAY)
  addEventListener('click', () => clearTimeout(click), { capture: true, once: true })
}

/** The mouse clicks after a drag, and on iOS a finger that pressed long and did not move. */
function swallowClick(): void {
  const stop = (event: Event) => event.stopPropagation()
  addEventListener('click', stop, { capture: true, once: true })
  setTimeout(() => removeEventListener('click', stop, { capture: true }), CLICK_DELAY)
}

/** For `touchmove`: only a listener that may refuse it can keep a finger from scrolling. */
export const keepStill = (event: Event): void => {
  if (owner && event.cancelable) event.preventDefault()
}
const noMenu = (event: Event) => event.preventDefault()
const bound = new WeakMap<HTMLElement, TouchHandlers>()

export const vTouch: Directive<HTMLElement, TouchHandlers> = {
  beforeMount(element, { value }) {
    bound.set(element, value)
    listenToTouch(element, () => bound.get(element) ?? {})
    if (value.move) element.addEventListener('touchmove', keepStill, { passive: false })
    if (value.longPress) element.addEventListener('contextmenu', noMenu)
  },
  updated(element, { value }) {
    bound.set(element, value)
  },
}
