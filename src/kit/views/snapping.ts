import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/** A strip that rests this long, in ms, has come to its stop. */
const REST = 120

/**
 * Keeps a strip of equal cells, which snaps to them by its style, and the index of the cell in front in step. The
 * strip itself scrolls, so it follows the finger without any script.
 */
export function useSnapping(
  strip: Readonly<Ref<HTMLElement | null>>,
  { axis, index, changed }: { axis: 'x' | 'y'; index: () => number; changed: (index: number) => void },
) {
  const [start, length] = axis === 'x' ? (['left', 'width'] as const) : (['top', 'height'] as const)
  let rest: ReturnType<typeof setTimeout> | undefined

  const cellLength = () => strip.value?.firstElementChild?.getBoundingClientRect()[length] ?? 0
  const inFront = () => {
    const scrolled = axis === 'x' ? strip.value!.scrollLeft : strip.value!.scrollTop
    return Math.round(scrolled / cellLength())
  }

  function show(isAnimated: boolean): void {
    if (!cellLength()) return
    strip.value!.scrollTo({ [start]: index() * cellLength(), behavior: isAnimated ? 'smooth' : 'instant' })
  }

  function onScrollPassive(): void {
    clearTimeout(rest)
    rest = setTimeout(() => {
      if (cellLength() && inFront() !== index()) changed(inFront())
    }, REST)
  }

  // Tells also of the first layout, and of a strip that was hidden.
  const size = new ResizeObserver(() => show(false))
  onMounted(() => size.observe(strip.value!))
  onBeforeUnmount(() => {
    clearTimeout(rest)
    size.disconnect()
  })
  return { show, onScrollPassive }
}
