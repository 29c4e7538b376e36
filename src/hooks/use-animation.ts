import { type MaybeRefOrGetter, onScopeDispose, toValue } from 'vue'
import { elementOf, type Target } from '@/kit/elements'
import { logger } from '@/kit/log'
import { type AnimationStyles, plugin } from '@/kit/plugins'

export interface AnimationStep {
  /** The end values. A step without styles is skipped. */
  styles: AnimationStyles
  /** In ms, 300 by default. */
  duration?: number
  /** The name of a curve or "cubic-bezier(…)", "linear" by default. */
  timingFunction?: string
  delay?: number
  onComplete?: () => void
}

const log = logger('[Animation]')

/**
 * Animates one element. Every promise resolves, even if nothing can be animated, so that the caller can set the end
 * values in its own state. Animations end with the component.
 */
export function useAnimation(target: MaybeRefOrGetter<Target>) {
  const animation = plugin('animation')
  let run = 0

  /** Returns false if there was nothing to animate. */
  async function animate({ styles, duration = 300, timingFunction, delay, onComplete }: AnimationStep) {
    const element = elementOf(toValue(target))
    if (!animation || !element || !Object.keys(styles).length) return false
    const currentRun = run
    const step = { styles, duration: Math.max(duration, 0), timingFunction, delay: Math.max(delay ?? 0, 0) }
    try {
      await new Promise<void>((resolve) => animation.transition(element, step, resolve))
      if (run === currentRun) onComplete?.()
    } catch (error) {
      log.error('a step failed:', error)
    }
    return true
  }

  async function runAnim(step: AnimationStep): Promise<void> {
    await animate(step)
  }

  /** Runs steps one after another and replaces a running sequence. A loop runs until it is stopped. */
  async function runKeyframes(steps: AnimationStep[], isLoop = false, done?: () => void): Promise<void> {
    const ownRun = ++run
    let hasMoved: boolean
    do {
      hasMoved = false
      for (const step of steps) {
        hasMoved = (await animate(step)) || hasMoved
        if (run !== ownRun) return
      }
    } while (isLoop && hasMoved)
    if (!isLoop) done?.()
  }

  // The current step still runs to its end.
  onScopeDispose(() => run++)

  return { runAnim, runKeyframes }
}

const expression =
  (curve: string) =>
  (from: number, to: number, duration: number): string =>
    `${curve}(t, ${from}, ${to - from}, ${duration})`

/** Timing curves for styles, and expressions for the module that binds gestures to elements. */
export const animationCurves = {
  Bezier: {
    EaseIn: 'ease-in',
    EaseOut: 'ease-out',
    EaseInOut: 'ease-in-out',
    Spring: 'cubic-bezier(0.34, 1.56, 0.64, 1)',
    Smooth: 'cubic-bezier(0.4, 0, 0.2, 1)',
  },
  linearTo: expression('linear'),
  springTo: expression('easeOutElastic'),
  easeIn: expression('easeInQuad'),
  easeOut: expression('easeOutQuad'),
  colorTransition: (from: string, to: string, duration: number): string =>
    `evaluateColor('${from}', '${to}', min(t/${duration}, 1))`,
}
