/**
 * A scrolling list that renders only visible rows.
 *
 *   <RecycleList :items="moments" :load-more-offset="2000" @load-more="loadMore" @scroll="onScroll">
 *     <template #refresh><RefreshHeader :refreshing @refresh="refresh">下拉刷新</RefreshHeader></template>
 *     <template #header> scrolls above the rows </template>
 *     <template #sticky="{ isPinned }"> a bar that stays at the top; `--list-sticky-top` moves it down </template>
 *     <template #default="{ item }"><MomentCard :moment="item" /></template>
 *     <template #footer> below the rows: end line, empty state, space </template>
 *   </RecycleList>
 *
 * - It fills its parent. Rows can have any height and can change it. Use `rowState` for data that a row must
 *   keep while it isn't rendered.
 * - `scroll` gives the px from the top. `loadMore` is emitted for scrolling and for unchecked rows in view, so the parent
 *   loads the first page.
 * - With another `key` the list starts again. Its template ref is a `RecycleListHandle`.
 */
export { default as RecycleList } from './RecycleList.vue'
export { default as RefreshHeader } from './RefreshHeader.vue'
export { rowState } from './ListRow'

export interface RecycleListHandle {
  /** Scrolls a changed list to its first row, below the pinned bar. */
  scrollToRows(): void
}
