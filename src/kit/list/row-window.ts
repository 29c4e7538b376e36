import { onBeforeUnmount, onMounted, type Ref, shallowRef, watch } from 'vue'

/** Rows are also rendered outside the visible area: this many times its height, above and below. */
const MARGIN = 1
/** They come in steps of this part of its height: each step costs a layout, however many rows it has. */
const STEP = 1 / 3
/** Rows that come into view within this many scroll events don't wait for a step: slow phones would show none. */
const EVENTS_AHEAD = 4
/** Assumed height of rows before the first one is measured. */
const DEFAULT_HEIGHT = 200

export type Key = string | number

/** The rendered rows, and the height of the others above and below them. */
interface RowRange {
  first: number
  end: number
  above: number
  below: number
}

const isSame = (one: RowRange, other: RowRange): boolean =>
  one.first === other.first && one.end === other.end && one.above === other.above && one.below === other.below

export interface RowWindow {
  range: Readonly<Ref<RowRange>>
  /** The element that contains the rendered rows. */
  container: Ref<HTMLElement | null>
  /** The rendered rows, in no particular order. */
  renderedRows: ReadonlyMap<Key, HTMLElement>
  addRow(key: Key, element: HTMLElement): void
  dropRow(key: Key, element: HTMLElement): void
  /** Call this after the rows were rendered. */
  measureNewRows(): void
  /** Call this at every scroll event. Returns how far the user has scrolled down; negative for up. */
  scrolled(): number
  /** How far the list can be scrolled down until these last rows come into view, or its end, in px. */
  distanceToEnd(lastRows?: number): number
}

/**
 * Renders only the rows near the visible area: visible ones at once, the others in steps. The height of a row is
 * measured when it is first rendered. Changes above never move the visible rows.
 */
export function useRowWindow(
  keys: Readonly<Ref<Key[]>>,
  scroller: Readonly<Ref<HTMLElement | null>>,
  head: Readonly<Ref<HTMLElement | null>>,
): RowWindow {
  const container = shallowRef<HTMLElement | null>(null)
  const heights = new Map<Key, number>()
  const renderedRows = new Map<Key, HTMLElement>()
  const keyOf = new WeakMap<Element, Key>()
  let estimate = DEFAULT_HEIGHT
  /** The top of each row, relative to the first one. The last entry is the end. */
  let rowTops = computeRowTops()
  /** The last known scroll position: reading it more often would slow the list. */
  const view = { offset: 0, height: innerHeight, rows: 0, toEnd: Infinity }
  /** The first visible row, its top, and the scroll position at which it was read. */
  let anchor: { key: Key; rowTop: number; offset: number } | undefined
  const range = shallowRef(rangeOf(0, rowAt(view.height) + 1))
  /** The last scroll position, corrected when the anchor moves the content. */
  let lastOffset = 0
  let isScrollingDown = true
  /** How far the last scroll event went. */
  let speed = 0
  let frame = 0

  function computeRowTops(): number[] {
    let sum = 0
    return [0, ...keys.value.map((key) => (sum += heights.get(key) ?? estimate))]
  }

  function rangeOf(first: number, end: number): RowRange {
    const last = Math.min(end, keys.value.length)
    return { first, end: last, above: rowTops[first]!, below: rowTops.at(-1)! - rowTops[last]! }
  }

  /** The index of the row at an offset from the first row, by binary search. */
  function rowAt(offset: number): number {
    let low = 0
    let high = Math.max(0, keys.value.length - 1)
    while (low < high) {
      const middle = Math.ceil((low + high) / 2)
      if (rowTops[middle]! <= offset) low = middle
      else high = middle - 1
    }
    return low
  }

  /**
   * Renders the visible rows, and those that the next scroll events bring into view. With `isIdle` also adds a step of
   * the rows outside, first in the direction of scrolling.
   */
  function render(isIdle = false): void {
    const top = view.offset - view.rows
    const bottom = top + view.height
    const [margin, step] = [view.height * MARGIN, view.height * STEP]
    const steps = Math.round(top / step || 0) * step
    const wanted = rangeOf(rowAt(steps - margin), rowAt(steps + view.height + margin) + 1)
    const ahead = speed * EVENTS_AHEAD
    const inView = rangeOf(
      Math.max(rowAt(top + Math.min(ahead, 0)), wanted.first),
      Math.min(rowAt(bottom + Math.max(ahead, 0)) + 1, wanted.end),
    )
    let { first, end } = range.value
    if (first > inView.end || end < inView.first) ({ first, end } = inView)
    first = Math.min(first, inView.first)
    end = Math.min(Math.max(end, inView.end), keys.value.length)
    if (isIdle) {
      first = Math.max(first, wanted.first)
      end = Math.min(end, wanted.end)
      if (end < wanted.end && (isScrollingDown || first === wanted.first))
        end = Math.min(rowAt(rowTops[end]! + step) + 1, wanted.end)
      else if (first > wanted.first) first = Math.max(rowAt(rowTops[first]! - step), wanted.first)
    }
    const next = rangeOf(first, end)
    if (!isSame(next, range.value)) range.value = next
    if (first !== wanted.first || end !== wanted.end) renderNextFrame()
  }

  /** Render after the frame, so that one frame doesn't both render and paint. */
  function renderNextFrame(): void {
    frame ||= requestAnimationFrame(() =>
      setTimeout(() => {
        frame = 0
        if (container.value) render(true)
      }),
    )
  }

  const offsetOf = (element: HTMLElement): number =>
    element.getBoundingClientRect().top -
    scroller.value!.getBoundingClientRect().top +
    scroller.value!.scrollTop

  function readScroll(): void {
    const { scrollTop, clientHeight, scrollHeight } = scroller.value!
    Object.assign(view, {
      offset: scrollTop,
      height: clientHeight,
      toEnd: scrollHeight - clientHeight - scrollTop,
      rows: container.value ? offsetOf(container.value) : 0,
    })
    const index = rowAt(view.offset - view.rows)
    const key = keys.value[index]
    // If something above the rows is visible, the rows move with it.
    anchor =
      key !== undefined && renderedRows.has(key) && view.offset > view.rows
        ? { key, rowTop: rowTops[index]!, offset: view.offset }
        : undefined
  }

  /** Measures only the container: its rows may be moving to close a gap. */
  function keepAnchorInPlace(): void {
    const index = anchor && renderedRows.has(anchor.key) ? keys.value.indexOf(anchor.key) : -1
    if (index < 0) return
    const shift = offsetOf(container.value!) - view.rows + rowTops[index]! - anchor!.rowTop
    if (Math.abs(shift) < 1) return
    const before = scroller.value!.scrollTop
    scroller.value!.scrollTop += shift
    lastOffset += scroller.value!.scrollTop - before
  }

  /** Saves measured heights. Returns whether any has changed. */
  function saveHeights(sizes: [Key, number][]): boolean {
    const isFirst = !heights.size
    const changed = sizes.filter(([key, height]) => heights.get(key) !== height)
    for (const [key, height] of changed) {
      const index = keys.value.indexOf(key, range.value.first)
      const growth = height - (heights.get(key) ?? estimate)
      heights.set(key, height)
      if (index >= 0) for (let below = index + 1; below < rowTops.length; below++) rowTops[below]! += growth
    }
    if (isFirst && changed.length) {
      estimate = changed.reduce((sum, [, height]) => sum + height, 0) / changed.length
      rowTops = computeRowTops()
    }
    keepAnchorInPlace()
    readScroll()
    return changed.length > 0
  }

  function measureNewRows(): void {
    // Measuring in a hidden page would force a layout.
    if (!scroller.value?.checkVisibility({ contentVisibilityAuto: true })) return
    const unmeasured = [...renderedRows].filter(([key]) => !heights.has(key))
    saveHeights(unmeasured.map(([key, element]) => [key, element.getBoundingClientRect().height]))
    render()
  }

  const observer = new ResizeObserver((entries) => {
    if (!scroller.value?.clientHeight) return
    const rows = entries.filter(({ target }) => keyOf.has(target))
    const sizes = rows.map(({ target, borderBoxSize }): [Key, number] => [
      keyOf.get(target)!,
      borderBoxSize[0]!.blockSize,
    ])
    if (saveHeights(sizes) || rows.length < entries.length) renderNextFrame()
  })

  onMounted(() => {
    // With the space for rows that aren't rendered: a covered list learns when it is shown that some were added above.
    const box = 'border-box'
    for (const element of [scroller, head, container])
      if (element.value) observer.observe(element.value, { box })
  })
  onBeforeUnmount(() => {
    observer.disconnect()
    cancelAnimationFrame(frame)
  })

  watch(keys, (now) => {
    rowTops = computeRowTops()
    const index = anchor ? now.indexOf(anchor.key) : -1
    // Renders around the anchor's new position; `measureNewRows` then scrolls there.
    if (index >= 0) view.offset = anchor!.offset + rowTops[index]! - anchor!.rowTop
    render()
  })

  return {
    range,
    container,
    renderedRows,
    addRow(key, element) {
      renderedRows.set(key, element)
      keyOf.set(element, key)
      observer.observe(element)
    },
    dropRow(key, element) {
      if (renderedRows.get(key) === element) renderedRows.delete(key)
      observer.unobserve(element)
    },
    measureNewRows,
    scrolled() {
      readScroll()
      const distance = view.offset - lastOffset
      lastOffset = view.offset
      if (distance) isScrollingDown = distance > 0
      speed = distance
      render()
      return distance
    },
    distanceToEnd: (lastRows = 0) => view.toEnd - rowTops.at(-1)! + rowTops.at(-1 - lastRows)!,
  }
}
