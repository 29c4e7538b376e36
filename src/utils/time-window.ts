/**
 * A span of time that something opens and that closes by itself. Two clocks must agree: whoever holds the phone can
 * set back the one, and the other stands still while the phone sleeps.
 */
export function timeWindow(length: number) {
  let ends = { byDate: 0, awake: 0 }

  const timeLeft = () => Math.min(ends.byDate - Date.now(), ends.awake - performance.now())

  return {
    open: (span = length) => void (ends = { byDate: Date.now() + span, awake: performance.now() + span }),
    close: () => void (ends = { byDate: 0, awake: 0 }),
    timeLeft,
    isOpen: () => timeLeft() >= 0,
  }
}

/** Whether a stored time lies less than `span` ms back. One in the future does not: the clock was set back since. */
export function happenedWithin(span: number, at: number): boolean {
  const age = Date.now() - at
  return age >= 0 && age < span
}
