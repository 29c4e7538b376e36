import { type MaybeRefOrGetter, onScopeDispose, toValue } from 'vue'
import { elementOf, type Target } from '@/kit/elements'
import { logger } from '@/kit/log'
import { plugin } from '@/kit/plugins'
import type { AnimationStyles } from '@/kit/stand-ins/animation'

export interface AnimationStep {
  /** What to reach; a step without styles is skipped. */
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
 * Moves one element. Every promise resolves, also where nothing can move, so that the caller can then set the end
 * values in its own state. What runs ends with the component.
 */
export function useAnimation(target: MaybeRefOrGetter<Target>) {
  const animation = plugin('animation')
  let run = 0

  /** False when there was nothing to move. */
  async function move({ styles, duration = 300, timingFunction, delay, onComplete }: AnimationStep) {
    const element = elementOf(toValue(target))
    if (!animation || !element || !Object.keys(styles).length) return false
    const startedIn = run
    const step = { styles, duration: Math.max(duration, 0), timingFunction, delay: Math.max(delay ?? 0, 0) }
    try {
      await new Promise<void>((resolve) => animation.transition(element, step, resolve))
      if (run === startedIn) onComplete?.()
    } catch (error) {
      log.error('a step failed:', error)
    }
    return true
  }

  async function runAnim(step: AnimationStep): Promise<void> {
    await move(step)
  }

  /** One step after the other, in place of the sequence that runs. A loop ends only by being stopped. */
  async function runKeyframes(steps: AnimationStep[], isLoop = false, done?: () => void): Promise<void> {
    const mine = ++run
    let hasMoved: boolean
    do {
      hasMoved = false
      for (const step of steps) {
        hasMoved = (await move(step)) || hasMoved
        if (run !== mine) return
      }
    } while (isLoop && hasMoved)
    if (!isLoop) done?.()
  }

  /** The step under way still reaches its end; nothing follows it. */
  function stopAnim(): void {
    run += 1
  }
  onScopeDispose(stopAnim)

  return { isSupported: animation !== undefined, runAnim, runKeyframes, stopAnim }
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
