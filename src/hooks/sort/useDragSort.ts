import { useRafFn, useTimeoutFn } from '@vueuse/core'
import { computed, type MaybeRefOrGetter, onScopeDispose, ref, shallowRef, toValue, watch } from 'vue'
import { onAppHide } from '@/kit/app'
import { vibrateShort } from '@/kit/dialogs'
import type { Rectangle } from '@/kit/elements'
import { platform } from '@/kit/system'
import type { Touch, TouchHandlers } from '@/kit/touch'
import { findDropCell, measureCells, type Point, pointInList } from './cells'
import { centreOf, createDragCopy, type DragCopy } from './drag-copy'
import { scrollAtEdge } from './edge-scroll'
import { createSlide } from './slide'

interface DragSortOptions<T> {
  /**
   * "rows" move only up and down. "chips" (different widths) and "grid" (equal tiles) move in all directions, centred
   * under the finger.
   */
  mode?: 'rows' | 'chips' | 'grid'
  /** The field that identifies an item. */
  itemKey?: keyof T
  /** Selector for the items' elements; by default the children of the list. */
  itemSelector?: string
  /** Only a press on this part of an item starts a drag. */
  handleSelector?: string
  /** If turned off during a drag, the item returns to its old place. */
  isEnabled?: MaybeRefOrGetter<boolean>
}

interface Drag {
  key: unknown
  list: HTMLElement
  /** The item's element, hidden while its copy shows. */
  element: HTMLElement
  copy: DragCopy
  /** Distance from the finger to the centre of the copy. */
  gripOffset: Point
  finger: Point
  /** Whether the finger has moved far enough to sort. */
  isActive: boolean
  cells: Rectangle[]
}

/** Duration of the animations, in ms. */
const ANIMATION_TIME = 180

/**
 * Sorts a list or a grid by dragging: a long press lifts an item, the others make room, and `onMove` gets the new
 * order when the finger is lifted.
 *
 *   const { renderItems, touch } = useDragSort(tags, (order) => (tags.value = order))
 *
 *   <ul v-touch="touch">
 *     <li v-for="tag in renderItems" :key="tag.id" @click="rename(tag)">
 *       {{ tag.name }} <button @click.stop="remove(tag)">×</button>
 *     </li>
 *   </ul>
 *
 * - `onMove` must store the new order at once, or the item jumps back.
 * - A dragging finger doesn't scroll, swipe or tap. Near an edge the list scrolls if there are more items.
 * - A second finger does nothing. If the phone cancels the touch, the item is dropped where it is.
 * - Items can be added, removed and replaced during a drag.
 * - See `drag-copy.css` for the look of the dragged copy.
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
  /** The finger must move this far, in px, before the drag has an effect. */
  const threshold = isGrid && !isIos ? 20 : 10

  const drag = shallowRef<Drag>()
  const target = ref(-1)
  /** True until the copy has reached its place. */
  let isDragging = false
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
    if (isDragging || !toValue(isEnabled) || !pressed.closest(handleSelector)) return
    const elements = elementsIn(list)
    const index = elements.findIndex((element) => element.contains(pressed))
    const [element, item] = [elements[index], toValue(items)[index]]
    if (!element || !item) return
    touch.claim()
    vibrateShort()

    const cells = measureCells(elements, list)
    const copy = createDragCopy(element, list, isGrid)
    removeCopy = copy.remove
    const offset = { x: copy.start.x - x, y: copy.start.y - y }
    const gripOffset = mode === 'rows' ? offset : { x: 0, y: 0 }
    if (mode !== 'rows') copy.catchUp(offset, ANIMATION_TIME)
    target.value = index
    isDragging = true
    const finger = { x, y }
    drag.value = { key: item[itemKey], list, element, copy, gripOffset, finger, isActive: false, cells }
    follow(touch)
  }

  function follow({ x, y, dx, dy }: Touch) {
    if (!drag.value) return
    const { copy, gripOffset } = drag.value
    drag.value.finger = { x, y }
    copy.moveTo({ x: mode === 'rows' ? copy.start.x : x + gripOffset.x, y: y + gripOffset.y })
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

  const slide = createSlide(ANIMATION_TIME)
  function slideOthers(change: () => void) {
    const { list, element } = drag.value!
    const others = elementsIn(list).filter((other) => other !== element)
    return slide(others, change)
  }

  /** Ends the drag with the new order or the old one. The copy moves to its place. */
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
    if (element.isConnected) copy.flyTo(centreOf(element), ANIMATION_TIME)
    else removeCopy()
  }
  const drop = () => void end(true)
  const putBack = () => void end(false)

  const landing = useTimeoutFn(
    () => {
      removeCopy()
      isDragging = false
    },
    ANIMATION_TIME,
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
  return { renderItems, touch }
}
