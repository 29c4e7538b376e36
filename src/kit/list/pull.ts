import { inject, type InjectionKey, onBeforeUnmount, onMounted, type Ref, ref, watch } from 'vue'
import { keepStill, listenToTouch, type Touch } from '../touch'

/** The list around a refresh header. */
export const SCROLLER: InjectionKey<Readonly<Ref<HTMLElement | null>>> = Symbol('scroller')

/** Pulled further than this, in px, a release refreshes. */
const THRESHOLD = 60
/** Beyond the threshold the header follows the finger by this part of its way. */
const RESISTANCE = 0.4
/** Way of the finger before it counts as a pull. */
const SLOP = 8
/** How long the header stays open for a host that has not begun to refresh. */
const PATIENCE = 1000

/** `asked`: let go beyond the threshold, the host has not begun yet. */
export type PullState = 'closed' | 'pulling' | 'asked' | 'refreshing'

export function usePull(isRefreshing: () => boolean, on: { pull(distance: number): void; refresh(): void }) {
  const scroller = inject(SCROLLER)!
  const state = ref<PullState>(isRefreshing() ? 'refreshing' : 'closed')
  const distance = ref(0)
  let patience: ReturnType<typeof setTimeout> | undefined

  function enter(next: PullState) {
    clearTimeout(patience)
    state.value = next
    if (next === 'asked') patience = setTimeout(() => enter('closed'), PATIENCE)
  }

  function move(touch: Touch) {
    const list = scroller.value!
    if (state.value === 'closed' && list.scrollTop <= 0 && touch.dy > SLOP && touch.dy > Math.abs(touch.dx)) {
      touch.claim()
      enter('pulling')
    }
    if (state.value !== 'pulling') return
    const way = Math.max(0, touch.dy - SLOP)
    distance.value = Math.min(way, THRESHOLD) + Math.max(0, way - THRESHOLD) * RESISTANCE
    on.pull(distance.value)
  }

  function end() {
    if (state.value !== 'pulling') return
    if (distance.value <= THRESHOLD) return enter('closed')
    enter('asked')
    on.refresh()
  }

  function cancel() {
    if (state.value === 'pulling') enter('closed')
  }

  /** Only at its top does the list, with all that scrolls in it, wait for us before it scrolls. */
  function leavePulls() {
    const list = scroller.value!
    const change = list.scrollTop <= 0 ? list.addEventListener : list.removeEventListener
    change.call(list, 'touchmove', keepStill, { passive: false })
  }

  watch(isRefreshing, (refreshing) => enter(refreshing ? 'refreshing' : 'closed'))

  let stop = () => {}
  onMounted(() => {
    const list = scroller.value!
    const stopTouch = listenToTouch(list, () => ({ move, end, cancel }))
    list.addEventListener('scroll', leavePulls, { passive: true })
    leavePulls()
    stop = () => {
      stopTouch()
      list.removeEventListener('scroll', leavePulls)
      list.removeEventListener('touchmove', keepStill)
    }
  })
  onBeforeUnmount(() => {
    clearTimeout(patience)
    stop()
  })

  return { state, distance }
}
