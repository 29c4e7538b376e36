import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useCountdown } from './useCountdown'

afterEach(() => vi.useRealTimers())

test('setting the clock back does not lengthen the countdown, and time asleep counts', () => {
  vi.useFakeTimers()
  const { secondsLeft, start } = effectScope().run(() => useCountdown(() => 60))!
  start()
  vi.setSystemTime(Date.now() - 600_000)
  vi.advanceTimersByTime(10_000)
  expect(secondsLeft.value).toBe(50)
  start()
  vi.setSystemTime(Date.now() + 40_000)
  vi.advanceTimersByTime(10_000)
  expect(secondsLeft.value).toBe(10)
})
