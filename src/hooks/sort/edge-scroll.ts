import { scrollerOf } from '@/kit/elements'

/** How near to the edge of what scrolls, in px, a finger makes it scroll. */
const ZONE = 100
/** At the very edge, in px a ms. */
const SPEED = 10 / 16

/** Scrolls on for `time` ms while the finger is near an edge beyond which there are more items. */
export function scrollAtEdge(items: readonly Element[], y: number, time: number): void {
  const [first, last] = [items[0], items.at(-1)]
  const scroller = first && scrollerOf(first)
  if (!scroller || !last) return
  const view = scroller.getBoundingClientRect()
  const zone = Math.min(ZONE, view.height / 4)
  const up = first.getBoundingClientRect().top < view.top ? view.top + zone - y : 0
  const down = last.getBoundingClientRect().bottom > view.bottom ? y - view.bottom + zone : 0
  const depth = up > 0 ? -up : Math.max(0, down)
  scroller.scrollTop += Math.max(-1, Math.min(1, depth / zone)) * SPEED * time
}
