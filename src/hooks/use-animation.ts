import { type MaybeRefOrGetter, toValue } from 'vue'
import { elementOf, type Target } from '@/kit/elements'
import { logger } from '@/kit/log'
import { type AnimationStyles, plugin } from '@/kit/plugins'

export interface AnimationStep {
  /** The end values. */
  styles: AnimationStyles
  /** In ms, 300 by default. */
  duration?: number
  /** The name of a curve or "cubic-bezier(…)", "linear" by default. */
  timingFunction?: string
}

const log = logger('[Animation]')

/**
 * Animates one element. The promise resolves even if nothing can be animated, so that the caller can set the end values
 * in its own state.
 */
export function useAnimation(target: MaybeRefOrGetter<Target>) {
  const animation = plugin('animation')

  async function runAnim({ duration = 300, ...step }: AnimationStep): Promise<void> {
    const element = elementOf(toValue(target))
    if (!animation || !element) return
    try {
      await new Promise<void>((resolve) => animation.transition(element, { ...step, duration }, resolve))
    } catch (error) {
      log.error('a step failed:', error)
    }
  }

  return { runAnim }
}

const expression =
  (curve: string) =>
  (from: number, to: number, duration: number): string =>
    `${curve}(t, ${from}, ${to - from}, ${duration})`

/** Timing curves for styles, and expressions for the module that binds gestures to elements. */
export const animationCurves = {
  Bezier: {
    EaseOut: 'ease-out',
    EaseInOut: 'ease-in-out',
    Spring: 'cubic-bezier(0.34, 1.56, 0.64, 1)',
  },
  linearTo: expression('linear'),
  springTo: expression('easeOutElastic'),
  easeIn: expression('easeInQuad'),
  easeOut: expression('easeOutQuad'),
  colorTransition: (from: string, to: string, duration: number): string =>
    `evaluateColor('${from}', '${to}', min(t/${duration}, 1))`,
}
