import { useRafFn, useTimeoutFn } from '@vueuse/core'
import {
  computed,
  type MaybeRefOrGetter,
  onScopeDispose,
  readonly,
  ref,
  shallowRef,
  toValue,
  watch,
} from 'vue'
import { onAppHide } from '@/kit/app'
import { vibrateShort } from '@/kit/dialogs'
import type { Rectangle } from '@/kit/elements'
import { platform } from '@/kit/system'
import type { Touch, TouchHandlers } from '@/kit/touch'
import { findDropCell, measureCells, type Point, pointInList } from './cells'
import { centreOf, createDragCopy, type DragCopy } from './drag-copy'
import { scrollAtEdge } from './edge-scroll'
import { createSlide } from './slide'

export interface DragSortOptions<T> {
  /**
   * "rows" move up and down only. "chips" of different widths and the equal tiles of a "grid" go wherever the finger
   * goes, held at their centre.
   */
  mode?: 'rows' | 'chips' | 'grid'
  /** The field that tells items apart. */
  itemKey?: keyof T
  /** The elements that stand for the items; by default the first children of the list. */
  itemSelector?: string
  /** Only a press on this part of an item lifts it. */
  handleSelector?: string
  /** Turned off in the middle of a drag, it puts the item back. */
  isEnabled?: MaybeRefOrGetter<boolean>
}

interface Drag {
  key: unknown
  list: HTMLElement
  /** Of the item, invisible while its copy shows. */
  element: HTMLElement
  copy: DragCopy
  /** From the finger to the centre of the copy. */
  grip: Point
  finger: Point
  /** The finger has gone far enough to move other items and to scroll. */
  isActive: boolean
  cells: Rectangle[]
}

/** How long items take to make room, and the copy to land, in ms. */
const SLIDE = 180

/**
 * Sorts a list or a grid by hand: a long press lifts an item, the others make room, and `onMove` is told the new order
 * as soon as the finger lets go.
 *
 *   const { renderItems, touch } = useDragSort(tags, (order) => (tags.value = order))
 *
 *   <ul v-touch="touch">
 *     <li v-for="tag in renderItems" :key="tag.id" @click="rename(tag)">
 *       {{ tag.name }} <button @click.stop="remove(tag)" @pointerdown.stop>×</button>
 *     </li>
 *   </ul>
 *
 * - Vue alone puts the elements in order, the drag only animates them. So `onMove` sets the new order at once.
 * - The finger scrolls, swipes and taps nothing else. Near an edge beyond which there are more items the list scrolls.
 * - A second finger changes nothing. When the phone takes the finger away, the item stays where it would have dropped.
 * - Items may come, go and be replaced meanwhile.
 * - `drag-copy.css` tells how to change what follows the finger.
 */
export function useDragSort<T extends object>(
  items: MaybeRefOrGetter<readonly T[]>,
  onMove: (order: T[], from: number, to: number) => void,
  options: DragSortOptions<T> = {},
) {
  const { mode = 'rows', itemKey = 'id' as keyof T, itemSelector = ':scope > *' } = options
  const { handleSelector = '*', isEnabled = true } = options
  const isGrid = mode === 'grid'
  const isIos = platform() === 'ios'
  /** Way of the finger, in px, before anything else moves. */
  const threshold = isGrid && !isIos ? 20 : 10

  const drag = shallowRef<Drag>()
  const target = ref(-1)
  /** Until the copy has landed. */
  const isDragging = ref(false)
  let removeCopy = () => {}

  const isLifted = (item: T) => item[itemKey] === drag.value?.key
  const source = computed(() => (drag.value ? toValue(items).findIndex(isLifted) : -1))
  const renderItems = computed((): readonly T[] => {
    if (source.value < 0) return toValue(items)
    const order = [...toValue(items)]
    order.splice(target.value, 0, ...order.splice(source.value, 1))
    return order
  })

  const elementsIn = (list: HTMLElement) =>
    [...list.querySelectorAll<HTMLElement>(itemSelector)].slice(0, toValue(items).length)

  function lift(touch: Touch) {
    const { element: list, target: pressed, x, y } = touch
    if (isDragging.value || !toValue(isEnabled) || !pressed.closest(handleSelector)) return
    const elements = elementsIn(list)
    const index = elements.findIndex((element) => element.contains(pressed))
    const [element, item] = [elements[index], toValue(items)[index]]
    if (!element || !item) return
    touch.claim()
    vibrateShort()

    const cells = measureCells(elements, list)
    const copy = createDragCopy(element, list, isGrid)
    removeCopy = copy.remove
    const way = { x: copy.start.x - x, y: copy.start.y - y }
    const grip = mode === 'rows' ? way : { x: 0, y: 0 }
    if (mode !== 'rows') copy.catchUp(way, SLIDE)
    target.value = index
    isDragging.value = true
    const finger = { x, y }
    drag.value = { key: item[itemKey], list, element, copy, grip, finger, isActive: false, cells }
    follow(touch)
  }

  function follow({ x, y, dx, dy }: Touch) {
    if (!drag.value) return
    const { copy, grip } = drag.value
    drag.value.finger = { x, y }
    copy.moveTo({ x: mode === 'rows' ? copy.start.x : x + grip.x, y: y + grip.y })
    if (Math.hypot(dx, dy) >= threshold) drag.value.isActive = true
    if (!drag.value.isActive) return
    scrolling.resume()
    makeRoom(drag.value)
  }

  function makeRoom({ list, finger, cells }: Drag) {
    const cell = findDropCell(cells, pointInList(finger, list), target.value)
    if (cell < 0 || cell === target.value) return
    if (isGrid) vibrateShort()
    void slideOthers(() => (target.value = cell))
  }

  const scrolling = useRafFn(
    ({ delta }) => {
      if (!drag.value) return
      scrollAtEdge(elementsIn(drag.value.list), drag.value.finger.y, delta)
      makeRoom(drag.value)
    },
    { immediate: false },
  )

  const slide = createSlide(SLIDE)
  function slideOthers(change: () => void) {
    const { list, element } = drag.value!
    const others = elementsIn(list).filter((other) => other !== element)
    return slide(others, change)
  }

  /** With the new order or the old one; the copy flies to its item. */
  async function end(isMove: boolean) {
    if (!drag.value) return
    const { element, copy } = drag.value
    const order = [...renderItems.value]
    const [from, to] = [source.value, order.findIndex(isLifted)]
    scrolling.pause()
    landing.start()
    await slideOthers(() => {
      drag.value = undefined
      if (isMove && from !== to) onMove(order, from, to)
    })
    if (element.isConnected) copy.flyTo(centreOf(element), SLIDE)
    else removeCopy()
  }
  const drop = () => void end(true)
  const putBack = () => void end(false)

  const landing = useTimeoutFn(
    () => {
      removeCopy()
      isDragging.value = false
    },
    SLIDE,
    { immediate: false },
  )

  watch(
    () => toValue(isEnabled) && source.value >= 0,
    (isPossible) => isPossible || putBack(),
  )
  onScopeDispose(onAppHide(drop))
  onScopeDispose(() => {
    removeCopy()
    drag.value = undefined
  })

  const touch: TouchHandlers = {
    longPressDelay: isGrid && isIos ? 420 : undefined,
    longPress: lift,
    move: follow,
    end: drop,
  }
  return { renderItems, isDragging: readonly(isDragging), touch }
}
