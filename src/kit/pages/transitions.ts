/** How pages come and go. A closing page goes the way it came unless the caller names another. */
export type Animation = 'pop-in' | 'slide-in-right' | 'slide-in-bottom' | 'fade-in' | 'none'
export type ClosingAnimation = 'pop-out' | 'slide-out-right' | 'slide-out-bottom' | 'fade-out' | 'none'

const hidden: Record<Exclude<Animation, 'none'>, Keyframe> = {
  'pop-in': { transform: 'translateX(100%)' },
  'slide-in-right': { transform: 'translateX(100%)' },
  'slide-in-bottom': { transform: 'translateY(100%)' },
  'fade-in': { opacity: 0 },
}
const CURVE = 'cubic-bezier(0.22, 0.8, 0.3, 1)'

export const opposite = (closing: ClosingAnimation): Animation =>
  closing === 'none' ? 'none' : (closing.replace('-out', '-in') as Animation)

/** Resolves when the page has arrived or is gone, at once without an animation. */
export async function animatePage(element: Element, kind: Animation, duration: number, isLeaving = false) {
  if (kind === 'none' || duration <= 0) return
  const run = element.animate([hidden[kind], {}], {
    duration,
    easing: CURVE,
    direction: isLeaving ? 'reverse' : 'normal',
    fill: isLeaving ? 'forwards' : 'none',
  })
  await run.finished.catch(() => {})
}
