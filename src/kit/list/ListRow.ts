import {
  defineComponent,
  h,
  inject,
  type InjectionKey,
  onBeforeUnmount,
  onMounted,
  type PropType,
  provide,
  shallowRef,
  type VNode,
} from 'vue'
import type { Key, RowWindow } from './row-window'

export type DrawRow = (row: { item: unknown; index: number }) => VNode[]
export type RowState = Map<string, unknown>

const ROW_STATE: InjectionKey<() => RowState> = Symbol('row state')

/**
 * A value that belongs to a row and stays while the row is listed, also while it is scrolled out of sight:
 * `const isOpen = rowState('open', () => ref(false))`. Outside a list it is the component's own.
 */
export function rowState<T>(name: string, create: () => T): T {
  const state = inject(ROW_STATE, undefined)?.()
  if (!state) return create()
  if (!state.has(name)) state.set(name, create())
  return state.get(name) as T
}

/** A component a row, so that a change of one row draws that row alone. */
export const ListRow = defineComponent({
  props: {
    rowKey: { type: [String, Number], required: true },
    item: { type: null as unknown as PropType<unknown>, required: true },
    index: { type: Number, required: true },
    rows: { type: Object as PropType<RowWindow>, required: true },
    stateOf: { type: Function as PropType<(key: Key) => RowState>, required: true },
    draw: { type: Function as PropType<DrawRow>, required: true },
  },
  setup(props) {
    const element = shallowRef<HTMLElement>()
    provide(ROW_STATE, () => props.stateOf(props.rowKey))
    onMounted(() => props.rows.addRow(props.rowKey, element.value!))
    onBeforeUnmount(() => props.rows.dropRow(props.rowKey, element.value!))
    return () =>
      h('div', { ref: element, class: 'row' }, props.draw({ item: props.item, index: props.index }))
  },
})
