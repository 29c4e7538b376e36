import type { AnimationPlugin, AnimationStyles } from '@contract/shell'

const ANIMATED = ['transform', 'opacity', 'backgroundColor', 'width', 'height'] as const

function endValues(styles: AnimationStyles): Record<string, string> {
  const names = ANIMATED.filter((name) => styles[name] !== undefined)
  return Object.fromEntries(
    names.map((name) => {
      const value = styles[name]!
      return [name, typeof value === 'number' && name !== 'opacity' ? `${value}px` : String(value)]
    }),
  )
}

/**
 * The element's present values, so that a bound style that changes in the same step doesn't move the start. As written
 * in the style if possible: computed transforms have forgotten whole turns.
 */
function startValues(element: HTMLElement, names: string[]): Record<string, string> {
  const present = getComputedStyle(element) as unknown as Record<string, string>
  const written = element.style as unknown as Record<string, string>
  const isMoving = element.getAnimations().length > 0
  return Object.fromEntries(names.map((name) => [name, (!isMoving && written[name]) || present[name]!]))
}

export const animation = (): AnimationPlugin => ({
  transition(element, { styles, duration = 0, timingFunction = 'linear', delay = 0 }, answer) {
    const end = endValues(styles)
    const start = startValues(element, Object.keys(end))
    const running = element.animate([start, end], {
      duration,
      delay,
      easing: timingFunction,
      fill: 'forwards',
    })
    // Use a timer: browsers delay the end of animations on hidden pages.
    setTimeout(() => {
      Object.assign(element.style, end)
      running.cancel()
      answer?.()
    }, duration + delay)
  },
})
