import { useIntervalFn } from '@vueuse/core'
import { ref } from 'vue'

/** Seconds to wait, right also after the app was away to read the message. */
export function useCountdown(length: () => number) {
  const secondsLeft = ref(0)
  let end = 0
  const ticking = useIntervalFn(tick, 1000, { immediate: false })

  function tick() {
    secondsLeft.value = Math.max(0, Math.round((end - Date.now()) / 1000))
    if (!secondsLeft.value) ticking.pause()
  }

  function start() {
    end = Date.now() + length() * 1000
    ticking.resume()
    tick()
  }

  return { secondsLeft, start }
}
