import { nextTick, type Ref, watch } from 'vue'
import type { Key, RowWindow } from './row-window'

/** Animation of the removed row and of the rows that fill its gap. */
const ANIMATION = { duration: 300, easing: 'ease-out' }

const topOf = (element: HTMLElement) => element.getBoundingClientRect().top

/** Animates the removal of a row: it shrinks, and the rows below move up. */
export function useGapClosing(
  keys: Readonly<Ref<Key[]>>,
  { renderedRows }: RowWindow,
  scroller: Readonly<Ref<HTMLElement | null>>,
  foot: Readonly<Ref<HTMLElement | null>>,
): void {
  watch(keys, (newKeys, oldKeys) => {
    if (newKeys.length !== oldKeys.length - 1) return
    const existing = new Set(newKeys)
    const removed = [...renderedRows].filter(([key]) => !existing.has(key))
    if (removed.length !== 1 || !scroller.value!.checkVisibility({ contentVisibilityAuto: true })) return
    const row = removed[0]![1]
    const top = topOf(row)
    const movingElements = [...renderedRows.values(), foot.value!].filter((element) => element !== row)
    const oldTops = movingElements.map(topOf)

    void nextTick(() => {
      const offsets = movingElements.map((element, index) => oldTops[index]! - topOf(element))
      movingElements.forEach((element, index) => {
        if (offsets[index]) element.animate({ translate: [`0 ${offsets[index]}px`, '0 0'] }, ANIMATION)
      })
      shrink(row, top)
    })
  })

  /** Vue has already removed the row, so put it back until the animation ends. */
  function shrink(row: HTMLElement, top: number): void {
    const list = scroller.value
    if (!list) return
    const offset = top - topOf(list) + list.scrollTop
    Object.assign(row.style, { position: 'absolute', top: `${offset}px`, width: '100%' })
    row.inert = true
    list.append(row)
    const shrinking = row.animate({ opacity: 0, scale: 0.1 }, { ...ANIMATION, fill: 'forwards' })
    shrinking.onfinish = shrinking.oncancel = () => row.remove()
  }
}
