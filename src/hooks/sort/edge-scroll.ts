import { scrollerOf } from '@/kit/elements'

/** A finger within this distance from an edge, in px, scrolls the list. */
const ZONE = 100
/** Speed at the edge, in px per ms. */
const SPEED = 10 / 16

/** Scrolls for a frame of `time` ms if the finger is near an edge with more items beyond it. */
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
