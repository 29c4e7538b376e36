import { useIntervalFn } from '@vueuse/core'
import { ref } from 'vue'
import { timeWindow } from '@/utils/time-window'

/** Seconds to wait, right also after the app was away to read the message, and when the clock was set meanwhile. */
export function useCountdown(length: () => number) {
  const secondsLeft = ref(0)
  const wait = timeWindow(0)
  const ticking = useIntervalFn(tick, 1000, { immediate: false })

  function tick() {
    secondsLeft.value = Math.max(0, Math.round(wait.timeLeft() / 1000))
    if (!secondsLeft.value) ticking.pause()
  }

  function start() {
    wait.open(length() * 1000)
    ticking.resume()
    tick()
  }

  return { secondsLeft, start }
}
