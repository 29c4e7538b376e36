import { nextTick } from 'vue'
import { centreOf } from './drag-copy'

/** Returns a function that makes a change and animates the elements to their new places. */
export function createSlide(duration: number) {
  let slides: Animation[] = []

  return async (elements: readonly HTMLElement[], change: () => void): Promise<void> => {
    const starts = elements.map((element) => ({ element, start: centreOf(element) }))
    change()
    await nextTick()
    slides.forEach((slide) => slide.cancel())
    const offsets = starts.map(({ element, start }) => {
      const { x, y } = centreOf(element)
      return { element, x: start.x - x, y: start.y - y }
    })
    slides = offsets
      .filter(({ x, y }) => x || y)
      .map(({ element, x, y }) =>
        element.animate({ translate: [`${x}px ${y}px`, '0px 0px'] }, { duration, easing: 'ease-out' }),
      )
  }
}
