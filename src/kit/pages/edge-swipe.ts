import { hasLayer } from '../layers'
import type { TouchHandlers } from '../touch'
import { navigateBack, transitions } from './navigation'
import { arriving, listed, type Page, topPage } from './stack'
import { CURVE } from './transitions'

/** A swipe starts within this distance from the left edge, in px. */
const EDGE_WIDTH = 24
/** The page closes if it is released beyond this part of the screen, or at more than this speed, in px per ms. */
const CLOSE_DISTANCE = 0.4
const CLOSE_SPEED = 0.4
/** A finger that hasn't moved for this time, in ms, has no speed. */
const STILL_TIME = 50

let dragged: { page: Page; element: HTMLElement } | undefined
let isDragging = false
let last = { x: 0, at: 0, speed: 0 }

function begin(x: number): void {
  const page = topPage()
  dragged = undefined
  isDragging = false
  if (x > EDGE_WIDTH || !page || listed.length < 2 || transitions.size) return
  if (page.popGesture.value === 'none' || hasLayer(page)) return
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
    const motion = element.animate([{ transform: from }, {}], { duration: 200, easing: CURVE })
    motion.onfinish = hidePageBelow
  }
  const isFast = last.speed > CLOSE_SPEED && performance.now() - last.at < STILL_TIME
  if (mayClose && (isFast || last.x > innerWidth * CLOSE_DISTANCE))
    navigateBack({ source: 'system', animationType: 'pop-out', success: hidePageBelow, fail: putBack })
  else putBack()
}

/** iOS swipe back: the page follows the finger. */
export const edgeSwipe: TouchHandlers = {
  start: ({ x }) => begin(x),
  move(touch) {
    if (!dragged) return
    if (!isDragging) {
      if (Math.abs(touch.dy) > Math.abs(touch.dx)) dragged = undefined
      if (!dragged || touch.dx < 4) return
      isDragging = true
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
