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
