import { onBeforeUnmount, onMounted, type Ref, shallowRef, watch } from 'vue'

/** How much is drawn beyond each edge of the view, in views. */
const MARGIN = 1
/** Height of a row while none has been measured. */
const GUESS = 200

export type Key = string | number

/** The rows that are drawn, and the room that the others take above and below them. */
export interface Shown {
  first: number
  end: number
  above: number
  below: number
}

const isSame = (one: Shown, other: Shown): boolean =>
  one.first === other.first && one.end === other.end && one.above === other.above && one.below === other.below

export interface RowWindow {
  shown: Readonly<Ref<Shown>>
  /** The element around the drawn rows. */
  box: Ref<HTMLElement | null>
  /** The rows that exist, in no order. */
  drawn: ReadonlyMap<Key, HTMLElement>
  addRow(key: Key, element: HTMLElement): void
  dropRow(key: Key, element: HTMLElement): void
  /** To be called whenever the rows have been drawn anew. */
  settle(): void
  /** To be called at every scroll event; answers how far the user has moved, downwards positive. */
  scrolled(): number
}

/**
 * Draws only the rows near the view of a scroller: those in view at once, the margin one row a frame. A height is
 * measured when its row is first drawn, and remembered. A change above the view never moves what is in view.
 */
export function useRowWindow(
  keys: Readonly<Ref<Key[]>>,
  scroller: Readonly<Ref<HTMLElement | null>>,
  head: Readonly<Ref<HTMLElement | null>>,
): RowWindow {
  const box = shallowRef<HTMLElement | null>(null)
  const heights = new Map<Key, number>()
  const drawn = new Map<Key, HTMLElement>()
  const keyOf = new WeakMap<Element, Key>()
  let estimate = GUESS
  /** Where each row begins, counted from the first one; the last entry is the end. */
  let begins = beginnings()
  /** The scroller as it was last seen: reading it more often would cost layouts. */
  const view = { offset: 0, height: innerHeight, rows: 0 }
  /** The first row in view and its place in the content. */
  let anchor: { key: Key; place: number; begin: number } | undefined
  const shown = shallowRef(part(0, rowAt(view.height) + 1))
  /** Where the user has scrolled to, moved along when the anchor moves the content. */
  let reached = 0
  let isHeadingDown = true
  let frame = 0

  function beginnings(): number[] {
    let sum = 0
    return [0, ...keys.value.map((key) => (sum += heights.get(key) ?? estimate))]
  }

  function part(first: number, end: number): Shown {
    const last = Math.min(end, keys.value.length)
    return { first, end: last, above: begins[first]!, below: begins.at(-1)! - begins[last]! }
  }

  /** The row at a place, counted from the first row, by halving. */
  function rowAt(place: number): number {
    let low = 0
    let high = Math.max(0, keys.value.length - 1)
    while (low < high) {
      const middle = Math.ceil((low + high) / 2)
      if (begins[middle]! <= place) low = middle
      else high = middle - 1
    }
    return low
  }

  /** Draws what is in view; `isIdle` also fills the margin, a row a frame and first where the user is heading. */
  function draw(isIdle = false): void {
    const top = view.offset - view.rows
    const bottom = top + view.height
    const inView = part(rowAt(top), rowAt(bottom) + 1)
    const margin = view.height * MARGIN
    const wanted = part(rowAt(top - margin), rowAt(bottom + margin) + 1)
    let { first, end } = shown.value
    if (first > inView.end || end < inView.first) ({ first, end } = inView)
    first = Math.min(first, inView.first)
    end = Math.min(Math.max(end, inView.end), keys.value.length)
    if (isIdle) {
      first = Math.max(first, wanted.first)
      end = Math.min(end, wanted.end)
      if (end < wanted.end && (isHeadingDown || first === wanted.first)) end++
      else if (first > wanted.first) first--
    }
    const next = part(first, end)
    if (!isSame(next, shown.value)) shown.value = next
    if (first !== wanted.first || end !== wanted.end) drawNextFrame()
  }

  /** After the frame rather than in it, so that drawing a row and painting it do not meet in one. */
  function drawNextFrame(): void {
    frame ||= requestAnimationFrame(() =>
      setTimeout(() => {
        frame = 0
        if (box.value) draw(true)
      }),
    )
  }

  const placeOf = (element: HTMLElement): number =>
    element.getBoundingClientRect().top -
    scroller.value!.getBoundingClientRect().top +
    scroller.value!.scrollTop

  function look(): void {
    const { scrollTop, clientHeight } = scroller.value!
    Object.assign(view, { offset: scrollTop, height: clientHeight, rows: box.value ? placeOf(box.value) : 0 })
    const index = rowAt(view.offset - view.rows)
    const key = keys.value[index]
    const element = key === undefined ? undefined : drawn.get(key)
    // While something above the rows is in view, the rows move with it.
    anchor =
      element && view.offset > view.rows
        ? { key: key!, place: placeOf(element), begin: begins[index]! }
        : undefined
  }

  function holdAnchor(): void {
    const element = anchor && drawn.get(anchor.key)
    if (!element) return
    const shift = placeOf(element) - anchor!.place
    if (Math.abs(shift) < 1) return
    const before = scroller.value!.scrollTop
    scroller.value!.scrollTop += shift
    reached += scroller.value!.scrollTop - before
  }

  /** Takes in heights that were measured; answers whether any is new. */
  function remember(sizes: [Key, number][]): boolean {
    const isFirst = !heights.size
    const fresh = sizes.filter(([key, height]) => heights.get(key) !== height)
    for (const [key, height] of fresh) {
      const index = keys.value.indexOf(key, shown.value.first)
      const growth = height - (heights.get(key) ?? estimate)
      heights.set(key, height)
      if (index >= 0) for (let below = index + 1; below < begins.length; below++) begins[below]! += growth
    }
    if (isFirst && fresh.length) {
      estimate = fresh.reduce((sum, [, height]) => sum + height, 0) / fresh.length
      begins = beginnings()
    }
    holdAnchor()
    look()
    return fresh.length > 0
  }

  function settle(): void {
    // Measuring in a hidden page would lay it out.
    if (!scroller.value?.checkVisibility({ contentVisibilityAuto: true })) return
    const fresh = [...drawn].filter(([key]) => !heights.has(key))
    remember(fresh.map(([key, element]) => [key, element.getBoundingClientRect().height]))
    draw()
  }

  const observer = new ResizeObserver((entries) => {
    if (!scroller.value?.clientHeight) return
    const rows = entries.filter(({ target }) => keyOf.has(target))
    const sizes = rows.map(({ target, borderBoxSize }): [Key, number] => [
      keyOf.get(target)!,
      borderBoxSize[0]!.blockSize,
    ])
    if (remember(sizes) || rows.length < entries.length) drawNextFrame()
  })

  onMounted(() => {
    for (const part of [scroller, head, box]) if (part.value) observer.observe(part.value)
  })
  onBeforeUnmount(() => {
    observer.disconnect()
    cancelAnimationFrame(frame)
  })

  watch(keys, (now) => {
    begins = beginnings()
    const index = anchor ? now.indexOf(anchor.key) : -1
    // Draws around the row in view where it will stand; `settle` then scrolls there.
    if (index >= 0) view.offset += begins[index]! - anchor!.begin
    draw()
  })

  return {
    shown,
    box,
    drawn,
    addRow(key, element) {
      drawn.set(key, element)
      keyOf.set(element, key)
      observer.observe(element)
    },
    dropRow(key, element) {
      if (drawn.get(key) === element) drawn.delete(key)
      observer.unobserve(element)
    },
    settle,
    scrolled() {
      look()
      const way = view.offset - reached
      reached = view.offset
      if (way) isHeadingDown = way > 0
      draw()
      return way
    },
  }
}
