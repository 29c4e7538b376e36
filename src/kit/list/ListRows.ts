import { defineComponent, h, onMounted, onUpdated, type PropType, watch } from 'vue'
import { type DrawRow, ListRow, type RowState } from './ListRow'
import type { Key, RowWindow } from './row-window'

/** The rows near the view, with room above and below them for the others. */
export const ListRows = defineComponent({
  props: {
    items: { type: Array as PropType<readonly unknown[]>, required: true },
    keys: { type: Array as PropType<Key[]>, required: true },
    rows: { type: Object as PropType<RowWindow>, required: true },
    draw: { type: Function as PropType<DrawRow>, required: true },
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
        const listed = new Set(keys)
        for (const key of states.keys()) if (!listed.has(key)) states.delete(key)
      },
    )
    onMounted(props.rows.settle)
    onUpdated(props.rows.settle)
    return () => {
      const { items, keys, rows, draw } = props
      const { first, end, above, below } = rows.shown.value
      return h(
        'div',
        { ref: rows.box, style: { paddingTop: `${above}px`, paddingBottom: `${below}px` } },
        keys.slice(first, end).map((key, at) =>
          h(ListRow, {
            key,
            rowKey: key,
            item: items[first + at],
            index: first + at,
            rows,
            stateOf,
            draw,
          }),
        ),
      )
    }
  },
})
