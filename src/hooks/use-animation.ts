import type { AnimationStyles } from '@contract/shell'
import { type MaybeRefOrGetter, onScopeDispose, toValue } from 'vue'
import { elementOf, type Target } from '@/kit/elements'
import { runAndLog } from '@/kit/errors'
import { logger } from '@/kit/log'
import { plugin } from '@/kit/plugins'

export interface AnimationStep {
  /** The end values. A step without any is skipped. */
  styles: AnimationStyles
  /** In ms, 300 by default. */
  duration?: number
  /** The name of a curve or "cubic-bezier(…)", "linear" by default. */
  timingFunction?: string
  /** In ms. */
  delay?: number
  /** Called when the element has moved, unless it was stopped or a new sequence has begun. */
  onComplete?: () => void
}

const log = logger('[Animation]')

/**
 * Animates one element, until its component closes. The promises resolve even if nothing can be animated, so that the
 * caller can set the end values in its own state.
 */
export function useAnimation(target: MaybeRefOrGetter<Target>) {
  const animation = plugin('animation')
  /** Changes with each sequence and each stop: what began before has ended then. */
  let run = 0

  /** Returns whether the element has moved. */
  async function animate({ styles = {}, duration = 300, delay = 0, onComplete, ...rest }: AnimationStep) {
    const element = elementOf(toValue(target))
    if (!animation || !element || !Object.keys(styles).length) return false
    const ownRun = run
    const timingFunction = rest.timingFunction || 'linear'
    const step = { styles, duration: Math.max(duration, 0), timingFunction, delay: Math.max(delay, 0) }
    try {
      await new Promise<void>((resolve) => animation.transition(element, step, resolve))
    } catch (error) {
      log.error('a step failed:', error)
      return false
    }
    if (onComplete && run === ownRun) runAndLog(onComplete, log.error, 'onComplete failed:')
    return true
  }

  async function runAnim(step: AnimationStep): Promise<void> {
    await animate(step)
  }

  /**
   * Runs the steps one after another, in place of a sequence that is still running. A loop runs until it is stopped.
   * `done` is called after the last step.
   */
  async function runKeyframes(steps: AnimationStep[], isLoop = false, done?: () => void): Promise<void> {
    const ownRun = ++run
    let hasMoved: boolean
    do {
      hasMoved = false
      for (const step of steps) {
        if (await animate(step)) hasMoved = true
        if (run !== ownRun) return
      }
      // A loop that can't move anything would block the app.
    } while (isLoop && hasMoved)
    if (!isLoop && done) runAndLog(done, log.error, 'done failed:')
  }

  /** The current step still moves to its end. */
  function stopAnim(): void {
    run++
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
