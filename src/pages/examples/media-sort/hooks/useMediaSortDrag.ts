import { computed, nextTick, ref, type TemplateRef } from 'vue'
import { animationCurves } from '@/hooks/use-animation'
import { showToast } from '@/kit/dialogs'
import { toPx } from '@/kit/elements'
import type { Touch } from '@/kit/touch'
import { drive, useGestureBinding } from '../../hooks/useGestureBinding'
import { createMediaItems, findNearestSlot, getSlotPosition, reorderMediaItems } from './slots'

/** From the finger to the free slot, in ms. */
const SNAP_TIME = 180

/**
 * Sorts cards by dragging. A copy of the card, the ghost, follows the finger by the gesture-binding module; the other
 * cards make room as soon as the ghost is nearest to another slot.
 */
export function useMediaSortDrag(ghost: TemplateRef<HTMLElement>) {
  const { bindPan, runTiming, isSupported } = useGestureBinding()
  const mediaItems = ref(createMediaItems())
  const previewId = ref(mediaItems.value[0]!.id)
  /** The card that is dragged or glides home, with the slot where that began. */
  const dragged = ref<{ id: string; origin: number }>()
  const isSnapping = ref(false)
  /** The finger's way since the long press, in px. */
  let way = { x: 0, y: 0 }

  const orderedItems = computed(() => [...mediaItems.value].sort((one, other) => one.order - other.order))
  const itemOf = (id: string) => mediaItems.value.find((item) => item.id === id)!
  const previewItem = computed(() => itemOf(dragged.value?.id ?? previewId.value))

  async function handleItemLongPress({ element: card, claim }: Touch, id: string): Promise<void> {
    if (!isSupported() || dragged.value) return
    claim()
    previewId.value = id
    dragged.value = { id, origin: itemOf(id).order }
    way = { x: 0, y: 0 }
    // The ghost has to lie over the card.
    await nextTick()
    if (!ghost.value) return
    const binding = bindPan({
      anchor: card,
      props: drive(ghost.value, { 'transform.translateX': 'x+0', 'transform.translateY': 'y+0' }),
      onMove: (x, y) => {
        way = { x, y }
        makeRoom()
      },
      onEnd: () => void release(),
    })
    if (binding?.token) return
    dragged.value = undefined
    showToast({ title: '手势绑定 绑定失败' })
  }

  function makeRoom(): void {
    const { id, origin } = dragged.value!
    const source = itemOf(id).order
    const target = findNearestSlot(way.x / toPx(1), way.y / toPx(1), origin)
    if (target !== source) mediaItems.value = reorderMediaItems(mediaItems.value, id, source, target)
  }

  /** The touch and the module both say that the finger has been lifted. */
  async function release(): Promise<void> {
    if (!dragged.value || isSnapping.value || !ghost.value) return
    const { id, origin } = dragged.value
    isSnapping.value = true
    const [start, end] = [getSlotPosition(origin), getSlotPosition(itemOf(id).order)]
    const home = {
      'transform.translateX': animationCurves.easeOut(way.x, toPx(end.x - start.x), SNAP_TIME),
      'transform.translateY': animationCurves.easeOut(way.y, toPx(end.y - start.y), SNAP_TIME),
    }
    await runTiming(drive(ghost.value, home), SNAP_TIME)
    dragged.value = undefined
    isSnapping.value = false
  }

  function handleItemTap(id: string): void {
    if (dragged.value) return
    previewId.value = id
    showToast({ title: `点击了卡片: ${id}` })
  }

  function resetOrder(): void {
    if (dragged.value) return
    mediaItems.value = createMediaItems()
    previewId.value = mediaItems.value[0]!.id
  }

  const currentOrderText = computed(() =>
    orderedItems.value.map(({ label }, index) => `${index + 1}.${label}`).join('  '),
  )
  const dragStateText = computed(() => {
    if (!isSupported()) return '当前环境未启用手势绑定模块，仅展示静态布局。'
    if (isSnapping.value) return '已松手，手势绑定模块正在让卡片归位。'
    if (dragged.value) return '手势绑定模块让鬼影跟手，页面逻辑在碰撞时更新顺序。'
    return '长按卡片开始拖拽，拖动到目标槽位后松手完成排序。'
  })

  return {
    ...{ mediaItems, previewItem, dragged, currentOrderText, dragStateText },
    ...{ handleItemLongPress, release, handleItemTap, resetOrder },
  }
}
