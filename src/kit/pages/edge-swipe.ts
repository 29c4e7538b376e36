import { hasLayer } from '../layers'
import type { TouchHandlers } from '../touch'
import { navigateBack, transitions } from './navigation'
import { arriving, listed, type Page, topPage } from './stack'
import { CURVE } from './transitions'

/** How near to the left edge the finger comes down, in px. */
const EDGE = 24
/** The page closes when it is let go beyond this part of the screen, or faster than this, in px a ms. */
const FAR = 0.4
const FAST = 0.4
/** A finger that has not moved for this time, in ms, rests. */
const RESTS = 50

let dragged: { page: Page; element: HTMLElement } | undefined
let isTaken = false
let last = { x: 0, at: 0, speed: 0 }

function begin(x: number): void {
  const page = topPage()
  dragged = undefined
  isTaken = false
  if (x > EDGE || !page || listed.length < 2 || transitions.size) return
  if (page.popGesture.value === 'none' || hasLayer(page)) return
  dragged = { page, element: document.querySelector(`.page[data-page="${page.id}"]`)! }
  last = { x, at: performance.now(), speed: 0 }
}

function letGo(mayClose: boolean): void {
  if (!dragged || !isTaken) return
  const { page, element } = dragged
  const settle = () => void arriving.delete(page)
  const putBack = () => {
    const from = element.style.transform
    element.style.transform = ''
    const motion = element.animate([{ transform: from }, {}], { duration: 200, easing: CURVE })
    motion.onfinish = settle
  }
  const isFast = last.speed > FAST && performance.now() - last.at < RESTS
  if (mayClose && (isFast || last.x > innerWidth * FAR))
    navigateBack({ source: 'system', animationType: 'pop-out', success: settle, fail: putBack })
  else putBack()
}

/** iOS's way back: a finger drawn from the left edge takes the page in front with it. */
export const edgeSwipe: TouchHandlers = {
  start: ({ x }) => begin(x),
  move(touch) {
    if (!dragged) return
    if (!isTaken) {
      if (Math.abs(touch.dy) > Math.abs(touch.dx)) dragged = undefined
      if (!dragged || touch.dx < 4) return
      isTaken = true
      touch.claim()
      // The page below shows, as while this one arrived.
      arriving.add(dragged.page)
    }
    const now = performance.now()
    last = { x: touch.x, at: now, speed: (touch.x - last.x) / Math.max(1, now - last.at) }
    dragged.element.style.transform = `translateX(${Math.max(0, touch.dx)}px)`
  },
  end: () => letGo(true),
  cancel: () => letGo(false),
}
