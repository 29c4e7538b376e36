/** Page animations. A closing page reverses its opening animation unless the caller chooses another. */
export type Animation = 'pop-in' | 'slide-in-right' | 'slide-in-bottom' | 'fade-in' | 'none'
export type ClosingAnimation = 'pop-out' | 'slide-out-right' | 'slide-out-bottom' | 'fade-out' | 'none'

const hiddenState: Record<Exclude<Animation, 'none'>, Keyframe> = {
  'pop-in': { transform: 'translateX(100%)' },
  'slide-in-right': { transform: 'translateX(100%)' },
  'slide-in-bottom': { transform: 'translateY(100%)' },
  'fade-in': { opacity: 0 },
}
export const CURVE = 'cubic-bezier(0.22, 0.8, 0.3, 1)'

export const opposite = (closing: ClosingAnimation): Animation =>
  closing === 'none' ? 'none' : (closing.replace('-out', '-in') as Animation)

/** Resolves when the animation has ended, or at once if there is none. */
export async function animatePage(element: Element, kind: Animation, duration: number, isLeaving = false) {
  if (kind === 'none' || duration <= 0) return
  // Start from the current position: the page may still be opening, or may have followed a finger.
  const run = element.animate(isLeaving ? [{}, hiddenState[kind]] : [hiddenState[kind], {}], {
    duration,
    easing: CURVE,
    fill: isLeaving ? 'forwards' : 'none',
  })
  await run.finished.catch(() => {})
  // While an ended animation is attached, Chromium runs the next one on the main thread.
  if (!isLeaving) run.cancel()
}
