import { nextTick, type Ref, watch } from 'vue'
import type { Key, RowWindow } from './row-window'

/** Of a row that goes and of those that close its gap. */
const MOVE = { duration: 300, easing: 'ease-out' }

const topOf = (element: HTMLElement) => element.getBoundingClientRect().top

/** A row that is taken out shrinks away, and what stands below it moves up. */
export function useGapClosing(
  keys: Readonly<Ref<Key[]>>,
  { drawn }: RowWindow,
  scroller: Readonly<Ref<HTMLElement | null>>,
  foot: Readonly<Ref<HTMLElement | null>>,
): void {
  watch(keys, (now, before) => {
    if (now.length !== before.length - 1) return
    const listed = new Set(now)
    const gone = [...drawn].filter(([key]) => !listed.has(key))
    if (gone.length !== 1 || !scroller.value!.checkVisibility({ contentVisibilityAuto: true })) return
    const row = gone[0]![1]
    const place = topOf(row)
    const others = [...drawn.values(), foot.value!].filter((element) => element !== row)
    const tops = others.map(topOf)

    void nextTick(() => {
      const ways = others.map((element, index) => tops[index]! - topOf(element))
      others.forEach((element, index) => {
        if (ways[index]) element.animate({ translate: [`0 ${ways[index]}px`, '0 0'] }, MOVE)
      })
      shrink(row, place)
    })
  })

  /** Vue has done with the row: it is put back for its last moment. */
  function shrink(row: HTMLElement, place: number): void {
    const list = scroller.value
    if (!list) return
    const top = place - topOf(list) + list.scrollTop
    Object.assign(row.style, { position: 'absolute', top: `${top}px`, width: '100%' })
    row.inert = true
    list.append(row)
    const shrinking = row.animate({ opacity: 0, scale: 0.1 }, { ...MOVE, fill: 'forwards' })
    shrinking.onfinish = shrinking.oncancel = () => row.remove()
  }
}
