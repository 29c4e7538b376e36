/** How pages come and go. A closing page goes the way it came unless the caller names another. */
export type Animation = 'pop-in' | 'slide-in-right' | 'slide-in-bottom' | 'fade-in' | 'none'
export type ClosingAnimation = 'pop-out' | 'slide-out-right' | 'slide-out-bottom' | 'fade-out' | 'none'

const hidden: Record<Exclude<Animation, 'none'>, Keyframe> = {
  'pop-in': { transform: 'translateX(100%)' },
  'slide-in-right': { transform: 'translateX(100%)' },
  'slide-in-bottom': { transform: 'translateY(100%)' },
  'fade-in': { opacity: 0 },
}
export const CURVE = 'cubic-bezier(0.22, 0.8, 0.3, 1)'

export const opposite = (closing: ClosingAnimation): Animation =>
  closing === 'none' ? 'none' : (closing.replace('-out', '-in') as Animation)

/** Resolves when the page has arrived or is gone, at once without an animation. */
export async function animatePage(element: Element, kind: Animation, duration: number, isLeaving = false) {
  if (kind === 'none' || duration <= 0) return
  // A closing page starts from where it is: it may still be arriving, or have followed a finger.
  const run = element.animate(isLeaving ? [{}, hidden[kind]] : [hidden[kind], {}], {
    duration,
    easing: CURVE,
    fill: isLeaving ? 'forwards' : 'none',
  })
  await run.finished.catch(() => {})
}
