export type AnimationStyles = Partial<
  Record<'transform' | 'opacity' | 'backgroundColor' | 'width' | 'height', string | number>
>

export interface AnimationPlugin {
  /** `timingFunction`: a curve's name or "cubic-bezier(…)". The end values stay until a bound style changes them. */
  transition(
    element: HTMLElement,
    step: { styles: AnimationStyles; duration?: number; timingFunction?: string; delay?: number },
    answer?: () => void,
  ): void
}

declare module '../plugins' {
  interface Plugins {
    animation: AnimationPlugin
  }
}

const MOVABLE = ['transform', 'opacity', 'backgroundColor', 'width', 'height'] as const

function endValues(styles: AnimationStyles): Record<string, string> {
  const given = MOVABLE.filter((name) => styles[name] !== undefined)
  return Object.fromEntries(
    given.map((name) => {
      const value = styles[name]!
      return [name, typeof value === 'number' && name !== 'opacity' ? `${value}px` : String(value)]
    }),
  )
}

export const animation = (): AnimationPlugin => ({
  transition(element, { styles, duration = 0, timingFunction = 'linear', delay = 0 }, answer) {
    const end = endValues(styles)
    const running = element.animate([end], { duration, delay, easing: timingFunction, fill: 'forwards' })
    // A clock of its own: the engine holds back the end of what runs on a covered page.
    setTimeout(() => {
      Object.assign(element.style, end)
      running.cancel()
      answer?.()
    }, duration + delay)
  },
})
