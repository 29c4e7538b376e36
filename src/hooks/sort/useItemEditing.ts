import { type Ref, ref, shallowRef, watch } from 'vue'
import { useOneCall } from '@/hooks/useOneCall'
import { NO_ANSWER, type RequestResult } from '@/utils/request'
import { toastHelper } from '@/utils/toast'

export interface NamedItem {
  id: string
  name: string
}

interface ItemEditingOptions<Item> {
  /** Whether the sheet with the items is open. */
  isOpen: Ref<boolean>
  /** The items as the service has them. */
  items: () => readonly Item[]
  /** Each has a name of its own. Default: the items. */
  tabs?: () => readonly Item[]
  /** What they are called: "标签". */
  noun: string
  /** With an id the item is renamed. */
  save: (name: string, id?: string) => Promise<RequestResult>
  /** Returns whether the item is gone. */
  remove: (id: string) => Promise<boolean>
  /** Gets all ids in their new order. Its failure is shown here. */
  sort: (ids: string[]) => Promise<RequestResult>
  /** The service has changed something: load the items again. */
  onChange: () => void
}

/**
 * For a sheet in which the user adds, renames, deletes and sorts things of his own: tags, categories, folders. Show
 * `EditingDialogs` beside the sheet. The order is saved when he has finished, and only if it has changed.
 */
export function useItemEditing<Item extends NamedItem>(options: ItemEditingOptions<Item>) {
  const { isOpen, items, tabs = items, noun, save, remove, sort, onChange } = options
  const { ask } = useOneCall({ mask: true })
  const isEditing = ref(false)
  /** In the order on the screen. */
  const rows = shallowRef<readonly Item[]>([])
  const idsOf = (some: readonly Item[]) => some.map(({ id }) => id)
  const hasOrder = (others: readonly Item[]) => idsOf(rows.value).join() === idsOf(others).join()
  watch(
    items,
    (fresh, before = []) => {
      if (!isEditing.value || hasOrder(before)) return void (rows.value = fresh)
      // An order that isn't saved yet stays.
      const kept = rows.value.flatMap(({ id }) => fresh.find((item) => item.id === id) ?? [])
      rows.value = [...kept, ...fresh.filter((item) => !kept.includes(item))]
    },
    { immediate: true },
  )
  watch(isOpen, () => {
    isEditing.value = false
    rows.value = items()
  })

  const isNaming = ref(false)
  /** The item that gets another name; undefined for a new one. */
  const renamed = shallowRef<Item>()
  const deleted = shallowRef<Item>()
  const isDeleteOpen = ref(false)

  /** Returns whether the service has made the change. */
  async function change(title: string, makeCall: () => Promise<RequestResult>): Promise<boolean> {
    const answer = await ask(title, makeCall)
    // Only the answer may be lost: the list shows whether the change was made.
    if (answer?.[0]?.code === NO_ANSWER) onChange()
    return answer !== undefined && !answer[0]
  }

  async function toggleEditing(): Promise<void> {
    if (!isEditing.value) return void (isEditing.value = true)
    if (!hasOrder(items())) {
      if (await change('保存排序...', () => sort(idsOf(rows.value)))) onChange()
      else return toastHelper.showToast({ title: '保存排序失败' })
    }
    isEditing.value = false
  }

  function openNaming(item?: Item): void {
    renamed.value = item
    isNaming.value = true
  }

  async function saveName(name: string): Promise<void> {
    const item = renamed.value
    if (!name) return toastHelper.showToast({ title: `${noun}名称不能为空` })
    if (tabs().some((other) => other.name === name && other.id !== item?.id))
      return toastHelper.showToast({ title: `${noun}已存在` })
    if (!(await change(item ? '更新中...' : '创建中...', () => save(name, item?.id)))) return
    toastHelper.showToast({ title: item ? '编辑成功' : '添加成功', icon: 'success' })
    isNaming.value = false
    onChange()
  }

  function askToDelete(item: Item): void {
    deleted.value = item
    isDeleteOpen.value = true
  }

  async function confirmDelete(): Promise<void> {
    const item = deleted.value
    if (!item || !(await ask('删除中...', () => remove(item.id)))) return
    toastHelper.showToast({ title: '删除成功', icon: 'success' })
    onChange()
  }

  return {
    ...{ noun, isEditing, rows, toggleEditing },
    ...{ isNaming, renamed, openNaming, saveName },
    ...{ isDeleteOpen, deleted, askToDelete, confirmDelete },
  }
}
export type ItemEditing = Pick<
  ReturnType<typeof useItemEditing<NamedItem>>,
  'noun' | 'isNaming' | 'renamed' | 'saveName' | 'isDeleteOpen' | 'deleted' | 'confirmDelete'
>
