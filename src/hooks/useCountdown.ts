import { useIntervalFn } from '@vueuse/core'
import { ref } from 'vue'
import { timeWindow } from '@/utils/time-window'

/** Countdown in seconds; also right after time in the background or a clock change. */
export function useCountdown(length: () => number) {
  const secondsLeft = ref(0)
  const timeLimit = timeWindow(0)
  const ticking = useIntervalFn(tick, 1000, { immediate: false })

  function tick() {
    secondsLeft.value = Math.max(0, Math.round(timeLimit.timeLeft() / 1000))
    if (!secondsLeft.value) ticking.pause()
  }

  function start() {
    timeLimit.open(length() * 1000)
    ticking.resume()
    tick()
  }

  function stop() {
    timeLimit.close()
    tick()
  }

  return { secondsLeft, start, stop }
}
