import { onBeforeUnmount, onMounted, type Ref, watch } from 'vue'
import { retries } from '../views/retry'

/** After a pause of this length, in ms, the wheel starts a new gesture. */
const WHEEL_PAUSE = 200
/** A finger that moves this far, in px, counts as scrolling even if there is nothing to scroll. */
const MIN_DRAG = 10

/**
 * Decides when a list asks for its next page: once, when the user scrolls near the end. It asks again after the
 * content has changed, and with the next gesture, for pages that failed or were short.
 */
export function useLoadMore(isEndNear: () => boolean, ask: () => void) {
  let state: 'ready' | 'asked' = 'ready'
  let touchedAt = 0
  let wheeledAt = 0

  const reset = () => {
    state = 'ready'
  }
  const scrolledDown = () => {
    if (state === 'asked' || !isEndNear()) return
    state = 'asked'
    ask()
  }
  return {
    reset,
    scrolledDown,
    gestures: {
      onTouchstartPassive({ touches }: TouchEvent) {
        touchedAt = touches[0]!.clientY
        reset()
      },
      onTouchmovePassive({ touches }: TouchEvent) {
        if (touchedAt - touches[0]!.clientY > MIN_DRAG) scrolledDown()
      },
      onWheelPassive({ deltaY, timeStamp }: WheelEvent) {
        if (timeStamp - wheeledAt > WHEEL_PAUSE) reset()
        wheeledAt = timeStamp
        if (deltaY > 0) scrolledDown()
      },
    },
  }
}

/**
 * Calls `onSeen` when the element is visible: at the start, whenever it becomes visible again, also with its page or tab,
 * and if it still is when the network returns or `changes` change.
 */
export function useSeen(
  element: Readonly<Ref<HTMLElement | null>>,
  onSeen: () => void,
  changes: Readonly<Ref<unknown>>[] = [],
): void {
  const observer = new IntersectionObserver((entries) => {
    if (entries.at(-1)!.isIntersecting) onSeen()
  })
  /** A new observation reports even if nothing has changed. */
  const observeAgain = () => {
    observer.disconnect()
    observer.observe(element.value!)
  }
  onMounted(observeAgain)
  watch([retries, ...changes], observeAgain, { flush: 'post' })
  onBeforeUnmount(() => observer.disconnect())
}
