import { inject, type InjectionKey, onBeforeUnmount, onMounted, type Ref, ref, watch } from 'vue'
import { listenToTouch, preventScroll, type Touch } from '../touch'

/** The scrolling element around a refresh header. */
export const SCROLLER: InjectionKey<Readonly<Ref<HTMLElement | null>>> = Symbol('scroller')

/** A pull of more than this, in px, refreshes. */
const THRESHOLD = 60
/** After the threshold the header moves slower than the finger, by this factor. */
const RESISTANCE = 0.4
/** A finger must move this far, in px, to start a pull. */
const MIN_PULL = 8
/** The header closes if nothing refreshes within this time, in ms. */
const REFRESH_START_TIMEOUT = 1000

/** `asked`: released after the threshold, but the refresh hasn't started. */
type PullState = 'closed' | 'pulling' | 'asked' | 'refreshing'

export function usePull(isRefreshing: () => boolean, on: { pull(distance: number): void; refresh(): void }) {
  const scroller = inject(SCROLLER)!
  const state = ref<PullState>(isRefreshing() ? 'refreshing' : 'closed')
  const distance = ref(0)
  let closeTimer: ReturnType<typeof setTimeout> | undefined

  function changeState(next: PullState) {
    clearTimeout(closeTimer)
    state.value = next
    if (next === 'asked') closeTimer = setTimeout(() => changeState('closed'), REFRESH_START_TIMEOUT)
  }

  function move(touch: Touch) {
    const list = scroller.value!
    if (
      state.value === 'closed' &&
      list.scrollTop <= 0 &&
      touch.dy > MIN_PULL &&
      touch.dy > Math.abs(touch.dx)
    ) {
      touch.claim()
      changeState('pulling')
    }
    if (state.value !== 'pulling') return
    const pulled = Math.max(0, touch.dy - MIN_PULL)
    distance.value = Math.min(pulled, THRESHOLD) + Math.max(0, pulled - THRESHOLD) * RESISTANCE
    on.pull(distance.value)
  }

  function end() {
    if (state.value !== 'pulling') return
    if (distance.value <= THRESHOLD) return changeState('closed')
    changeState('asked')
    on.refresh()
  }

  function cancel() {
    if (state.value === 'pulling') changeState('closed')
  }

  /** Block scrolling only at the top; elsewhere this would slow it. */
  function updatePullListener() {
    const list = scroller.value!
    const change = list.scrollTop <= 0 ? list.addEventListener : list.removeEventListener
    change.call(list, 'touchmove', preventScroll, { passive: false })
  }

  watch(isRefreshing, (refreshing) => changeState(refreshing ? 'refreshing' : 'closed'))

  let stop = () => {}
  onMounted(() => {
    const list = scroller.value!
    const stopTouch = listenToTouch(list, () => ({ move, end, cancel }))
    list.addEventListener('scroll', updatePullListener, { passive: true })
    updatePullListener()
    stop = () => {
      stopTouch()
      list.removeEventListener('scroll', updatePullListener)
      list.removeEventListener('touchmove', preventScroll)
    }
  })
  onBeforeUnmount(() => {
    clearTimeout(closeTimer)
    stop()
  })

  return { state, distance }
}
