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

export type RenderRow = (row: { item: unknown; index: number }) => VNode[]
export type RowState = Map<string, unknown>

const ROW_STATE: InjectionKey<() => RowState> = Symbol('row state')

/**
 * Returns a value that belongs to a row and survives while the row isn't rendered:
 * `const isOpen = rowState('open', () => ref(false))`. Outside a list it belongs to the component.
 */
export function rowState<T>(name: string, create: () => T): T {
  const state = inject(ROW_STATE, undefined)?.()
  if (!state) return create()
  if (!state.has(name)) state.set(name, create())
  return state.get(name) as T
}

/** Each row is a component, so that a change of one row renders only that row. */
export const ListRow = defineComponent({
  props: {
    rowKey: { type: [String, Number], required: true },
    item: { type: null as unknown as PropType<unknown>, required: true },
    index: { type: Number, required: true },
    rows: { type: Object as PropType<RowWindow>, required: true },
    stateOf: { type: Function as PropType<(key: Key) => RowState>, required: true },
    render: { type: Function as PropType<RenderRow>, required: true },
  },
  setup(props) {
    const element = shallowRef<HTMLElement>()
    provide(ROW_STATE, () => props.stateOf(props.rowKey))
    onMounted(() => props.rows.addRow(props.rowKey, element.value!))
    onBeforeUnmount(() => props.rows.dropRow(props.rowKey, element.value!))
    return () =>
      h('div', { ref: element, class: 'row' }, props.render({ item: props.item, index: props.index }))
  },
})
