import { isFree } from '../layers'
import { STILL_DISTANCE, type TouchHandlers } from '../touch'
import { navigateBack, transitions } from './navigation'
import { arriving, listed, type Page, topPage } from './stack'
import { CURVE } from './transitions'

/** A swipe starts within this distance from the left edge, in px. */
export const EDGE_WIDTH = 24
/** The page closes if it is released beyond this part of the screen, or at more than this speed, in px per ms. */
const CLOSE_DISTANCE = 0.4
const CLOSE_SPEED = 0.4
/** A finger that hasn't moved for this time, in ms, has no speed. */
const STILL_TIME = 50

let dragged: { page: Page; element: HTMLElement } | undefined
let isDragging = false
let last = { x: 0, at: 0, speed: 0 }
/** Moves a released page back to its place. */
let returning: Animation | undefined

function begin(x: number): void {
  const page = topPage()
  dragged = undefined
  isDragging = false
  if (x > EDGE_WIDTH || !page || listed.length < 2 || transitions.has(page)) return
  if (page.popGesture.value === 'none' || !isFree(page)) return
  dragged = { page, element: document.querySelector(`.page[data-page="${page.id}"]`)! }
  last = { x, at: performance.now(), speed: 0 }
}

function release(mayClose: boolean): void {
  if (!dragged || !isDragging) return
  const { page, element } = dragged
  const hidePageBelow = () => void arriving.delete(page)
  const putBack = () => {
    const from = element.style.transform
    element.style.transform = ''
    returning = element.animate([{ transform: from }, {}], { duration: 200, easing: CURVE })
    returning.onfinish = hidePageBelow
  }
  const isFast = last.speed > CLOSE_SPEED && performance.now() - last.at < STILL_TIME
  if (mayClose && isFree(page) && (isFast || last.x > innerWidth * CLOSE_DISTANCE))
    navigateBack({ source: 'system', animationType: 'pop-out', success: hidePageBelow, fail: putBack })
  else putBack()
}

/** iOS swipe back: the page follows the finger. */
export const edgeSwipe: TouchHandlers = {
  start: ({ x }) => begin(x),
  move(touch) {
    if (!dragged) return
    if (!isDragging) {
      // Until then it may be a tap, for example on the back arrow.
      if (Math.hypot(touch.dx, touch.dy) <= STILL_DISTANCE) return
      if (touch.dx < Math.abs(touch.dy)) dragged = undefined
      if (!dragged) return
      isDragging = true
      returning?.cancel()
      touch.claim()
      // Shows the page below.
      arriving.add(dragged.page)
    }
    const now = performance.now()
    last = { x: touch.x, at: now, speed: (touch.x - last.x) / Math.max(1, now - last.at) }
    dragged.element.style.transform = `translateX(${Math.max(0, touch.dx)}px)`
  },
  end: () => release(true),
  cancel: () => release(false),
}
