import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/** A strip that rests this long, in ms, has come to its stop. */
const REST = 120

interface SnappingOptions {
  axis: 'x' | 'y'
  index: () => number
  changed: (index: number) => void
  /** A tap elsewhere, as on "确定", stops the turning strip and takes the cell in front. */
  stopsAtTap?: boolean
}

/**
 * Keeps a strip of equal cells, which snaps to them by its style, and the index of the cell in front in step. The
 * strip itself scrolls, so it follows the finger without any script.
 */
export function useSnapping(
  strip: Readonly<Ref<HTMLElement | null>>,
  { axis, index, changed, stopsAtTap = false }: SnappingOptions,
) {
  const [start, length] = axis === 'x' ? (['left', 'width'] as const) : (['top', 'height'] as const)
  let rest: ReturnType<typeof setTimeout> | undefined
  /** It moves to the cell that the model names, not with a finger. */
  let isLed = false

  const cellLength = () => strip.value?.firstElementChild?.getBoundingClientRect()[length] ?? 0
  const inFront = () => {
    const scrolled = axis === 'x' ? strip.value!.scrollLeft : strip.value!.scrollTop
    return Math.round(scrolled / cellLength())
  }

  function show(isAnimated: boolean, cell = index()): void {
    if (!cellLength()) return
    isLed = isAnimated
    strip.value!.scrollTo({ [start]: cell * cellLength(), behavior: isAnimated ? 'smooth' : 'instant' })
  }

  function take(): void {
    clearTimeout(rest)
    rest = undefined
    isLed = false
    if (cellLength() && inFront() !== index()) changed(inFront())
  }

  function onScrollPassive(): void {
    clearTimeout(rest)
    rest = setTimeout(take, REST)
  }

  function onPress({ target }: Event): void {
    if (strip.value!.contains(target as Node)) isLed = false
    else if (rest !== undefined && !isLed) {
      take()
      show(true, inFront())
    }
  }

  // Tells also of the first layout, and of a strip that was hidden.
  const size = new ResizeObserver(() => show(false))
  onMounted(() => {
    size.observe(strip.value!)
    if (stopsAtTap) window.addEventListener('pointerdown', onPress, { capture: true })
  })
  onBeforeUnmount(() => {
    window.removeEventListener('pointerdown', onPress, { capture: true })
    clearTimeout(rest)
    size.disconnect()
  })
  return { show, onScrollPassive }
}
