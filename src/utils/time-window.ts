/** A time limit on two clocks: users can change `Date.now()`, and `performance.now()` stops while the phone sleeps. */
export function timeWindow(length: number) {
  let end = { date: 0, performance: 0 }

  const timeLeft = () => Math.min(end.date - Date.now(), end.performance - performance.now())

  return {
    open: (time = length) => void (end = { date: Date.now() + time, performance: performance.now() + time }),
    close: () => void (end = { date: 0, performance: 0 }),
    timeLeft,
    isOpen: () => timeLeft() >= 0,
  }
}

/**
 * Measures time on both clocks, for what expires elsewhere: returns a function that tells the ms since the start, also
 * if the phone has slept. A clock that was set ahead only makes it more.
 */
export function stopwatch(): () => number {
  const start = { date: Date.now(), performance: performance.now() }
  return () => Math.max(Date.now() - start.date, performance.now() - start.performance)
}

/**
 * Whether the stored time `at` is at most `span` ms ago. False also for a time in the future: the clock has been set
 * back since.
 */
export function happenedWithin(span: number, at: number): boolean {
  const age = Date.now() - at
  return age >= 0 && age <= span
}
