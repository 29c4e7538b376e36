import './drag-copy.css'
import type { Point } from './cells'

export type DragCopy = ReturnType<typeof createDragCopy>

export const centreOf = (element: Element): Point => {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

/**
 * Shows a copy of an item above the page and hides the item itself. The copy is inside an empty copy of the list, so
 * that the list's styles apply and Vue's elements don't change.
 */
export function createDragCopy(item: HTMLElement, list: HTMLElement, isTile: boolean) {
  const start = centreOf(item)
  const copy = item.cloneNode(true) as HTMLElement
  const frame = list.cloneNode(false) as HTMLElement
  frame.style.display = 'contents'
  copy.classList.add('is-dragged')
  copy.classList.toggle('is-tile', isTile)
  Object.assign(copy.style, {
    position: 'fixed',
    inset: '0 auto auto 0',
    zIndex: '9999',
    width: `${item.offsetWidth}px`,
    height: `${item.offsetHeight}px`,
    margin: '0',
    transition: 'none',
    pointerEvents: 'none',
  })
  // Without this the pictures of the copy would be empty for some frames.
  copy.querySelectorAll('img').forEach((image) => (image.decoding = 'sync'))
  frame.append(copy)
  list.after(frame)
  // Hide by an animation, because Vue owns `style`.
  const hiding = item.animate({ opacity: [0, 0] }, { duration: 0, fill: 'forwards' })

  // Inside a transformed element `fixed` is relative to that element.
  const origin = centreOf(copy)
  const translateTo = ({ x, y }: Point) => `${x - origin.x}px ${y - origin.y}px`

  return {
    /** The centre of the item. */
    start,
    moveTo(centre: Point): void {
      copy.style.translate = translateTo(centre)
    },
    /** Moves the copy from `offset` to the finger. */
    catchUp(offset: Point, duration: number): void {
      const translate = [`${offset.x}px ${offset.y}px`, '0px 0px']
      copy.animate({ translate }, { duration, easing: 'ease-out', composite: 'add' })
    },
    flyTo(centre: Point, duration: number): void {
      const end = { translate: translateTo(centre), scale: 1, opacity: 1 }
      copy.animate(end, { duration, easing: 'ease-out', fill: 'forwards' })
    },
    remove(): void {
      hiding.cancel()
      frame.remove()
    },
  }
}
