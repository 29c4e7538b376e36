import { defineComponent, h, onMounted, onUpdated, type PropType, watch } from 'vue'
import { ListRow, type RenderRow, type RowState } from './ListRow'
import type { Key, RowWindow } from './row-window'

/** Renders the rows near the visible area, with empty space for the others. */
export const ListRows = defineComponent({
  props: {
    items: { type: Array as PropType<readonly unknown[]>, required: true },
    keys: { type: Array as PropType<Key[]>, required: true },
    rows: { type: Object as PropType<RowWindow>, required: true },
    render: { type: Function as PropType<RenderRow>, required: true },
  },
  setup(props) {
    const states = new Map<Key, RowState>()
    const stateOf = (key: Key) => {
      if (!states.has(key)) states.set(key, new Map())
      return states.get(key)!
    }
    watch(
      () => props.keys,
      (keys) => {
        const existing = new Set(keys)
        for (const key of states.keys()) if (!existing.has(key)) states.delete(key)
      },
    )
    onMounted(props.rows.measureNewRows)
    onUpdated(props.rows.measureNewRows)
    return () => {
      const { items, keys, rows, render } = props
      const { first, end, above, below } = rows.range.value
      return h(
        'div',
        { ref: rows.container, style: { paddingTop: `${above}px`, paddingBottom: `${below}px` } },
        keys.slice(first, end).map((key, offset) =>
          h(ListRow, {
            key,
            rowKey: key,
            item: items[first + offset],
            index: first + offset,
            rows,
            stateOf,
            render,
          }),
        ),
      )
    }
  },
})
