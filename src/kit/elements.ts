import type { ComponentPublicInstance } from 'vue'
import { controlled, controlledAsync } from './controls'

/** Width of the window in layout units. */
const WINDOW_WIDTH = 750

/** An element, a component with one root element, or a selector, which stands for its first visible match. */
export type Target = Element | ComponentPublicInstance | string | null | undefined

export interface Rectangle {
  left: number
  top: number
  right: number
  bottom: number
  width: number
  height: number
}

export const toPx = controlled('elements.toPx', (lu: number): number => (lu * innerWidth) / WINDOW_WIDTH)

export function elementOf(target: Target): HTMLElement | undefined {
  const found =
    typeof target === 'string'
      ? [...document.querySelectorAll(target)].find((element) =>
          element.checkVisibility({ visibilityProperty: true }),
        )
      : target && '$el' in target
        ? (target.$el as unknown)
        : target
  return found instanceof HTMLElement ? found : undefined
}

/** The element's rectangle in the app's viewport; undefined if it isn't drawn. */
export const measure = controlledAsync(
  'elements.measure',
  async (target: Target): Promise<Rectangle | undefined> => {
    const element = elementOf(target)
    if (!element?.getClientRects().length) return undefined
    const { left, top, right, bottom, width, height } = element.getBoundingClientRect()
    return { left, top, right, bottom, width, height }
  },
)

/** Scrolls the element to the start of its scroller, plus `offset` px: -120 leaves 120 px before it. */
export const scrollTo = controlled('elements.scrollTo', (target: Target, offset?: number): void => {
  const element = elementOf(target)
  const scroller = element && scrollerOf(element)
  if (!scroller) return
  const rect = element.getBoundingClientRect()
  const scrollerRect = scroller.getBoundingClientRect()
  const isSideways = scroller.scrollWidth > scroller.clientWidth
  scroller.scrollBy({
    [isSideways ? 'left' : 'top']:
      (isSideways ? rect.left - scrollerRect.left : rect.top - scrollerRect.top) + (offset ?? 0),
    behavior: 'smooth',
  })
})

/** The nearest element around this one that can scroll it. */
export function scrollerOf(element: Element): Element | undefined {
  for (let outer = element.parentElement; outer; outer = outer.parentElement) {
    const { overflow, position } = getComputedStyle(outer)
    if (/auto|scroll/.test(overflow)) return outer
    if (position === 'fixed') break
  }
  return undefined
}
