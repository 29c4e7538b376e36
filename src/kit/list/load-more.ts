import { onBeforeUnmount, onMounted, type Ref, watch } from 'vue'

/** A wheel that rested this long, in ms, starts a new gesture. */
const WHEEL_REST = 200
/** Way of a finger, in px, that counts as scrolling where nothing is left to scroll. */
const DRAG = 10

/**
 * When a list asks for its next page: once, when the user scrolls its end near; again after its content has changed,
 * after `reset`, or with the next gesture, so that a failed or short page is asked for again.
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
        if (touchedAt - touches[0]!.clientY > DRAG) scrolledDown()
      },
      onWheelPassive({ deltaY, timeStamp }: WheelEvent) {
        if (timeStamp - wheeledAt > WHEEL_REST) reset()
        wheeledAt = timeStamp
        if (deltaY > 0) scrolledDown()
      },
    },
  }
}

/**
 * Tells that the end of the rows is in view: at the start, after the rows have changed and when the list comes into
 * sight, so that rows which don't fill the view get more without any scrolling.
 */
export function useEndInView(
  foot: Readonly<Ref<HTMLElement | null>>,
  keys: Readonly<Ref<unknown>>,
  tell: () => void,
): void {
  const observer = new IntersectionObserver((entries) => {
    if (entries.at(-1)!.isIntersecting) tell()
  })
  /** A new observation reports also when nothing has crossed the edge. */
  const look = () => {
    observer.disconnect()
    observer.observe(foot.value!)
  }
  onMounted(look)
  watch(keys, look, { flush: 'post' })
  onBeforeUnmount(() => observer.disconnect())
}
