import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/** A strip that hasn't scrolled for this time, in ms, has stopped. */
const STOP_DELAY = 120

interface SnappingOptions {
  axis: 'x' | 'y'
  index: () => number
  changed: (index: number) => void
  /** A tap elsewhere, such as on "确定", stops the strip and chooses the cell in front. */
  stopsAtTap?: boolean
}

/** Syncs a scroll-snap strip with the index of the cell in front. */
export function useSnapping(
  strip: Readonly<Ref<HTMLElement | null>>,
  { axis, index, changed, stopsAtTap = false }: SnappingOptions,
) {
  const [start, length] = axis === 'x' ? (['left', 'width'] as const) : (['top', 'height'] as const)
  let stopTimer: ReturnType<typeof setTimeout> | undefined
  /** Scrolling by program, not by finger. */
  let isAutoScrolling = false

  const cellLength = () => strip.value?.firstElementChild?.getBoundingClientRect()[length] ?? 0
  const inFront = () => {
    const scrolled = axis === 'x' ? strip.value!.scrollLeft : strip.value!.scrollTop
    return Math.round(scrolled / cellLength())
  }

  function show(isAnimated: boolean, cell = index()): void {
    if (!cellLength()) return
    isAutoScrolling = isAnimated
    strip.value!.scrollTo({ [start]: cell * cellLength(), behavior: isAnimated ? 'smooth' : 'instant' })
  }

  function chooseCellInFront(): void {
    clearTimeout(stopTimer)
    stopTimer = undefined
    isAutoScrolling = false
    if (cellLength() && inFront() !== index()) changed(inFront())
  }

  function onScrollPassive(): void {
    clearTimeout(stopTimer)
    stopTimer = setTimeout(chooseCellInFront, STOP_DELAY)
  }

  function onPress({ target }: Event): void {
    if (strip.value!.contains(target as Node)) isAutoScrolling = false
    else if (stopTimer !== undefined && !isAutoScrolling) {
      chooseCellInFront()
      show(true, inFront())
    }
  }

  // Also fires at the first layout and when a hidden strip appears.
  const size = new ResizeObserver(() => show(false))
  onMounted(() => {
    size.observe(strip.value!)
    if (stopsAtTap) window.addEventListener('pointerdown', onPress, { capture: true })
  })
  onBeforeUnmount(() => {
    window.removeEventListener('pointerdown', onPress, { capture: true })
    clearTimeout(stopTimer)
    size.disconnect()
  })
  return { show, onScrollPassive }
}
