/**
 * The scrolling list. For one that comes page by page there is `components/list/PagedList`.
 *
 *   <RecycleList :items="moments" :load-more-offset="2000" @load-more="loadMore" @scroll="onScroll">
 *     <template #refresh><RefreshHeader :refreshing @refresh="refresh">下拉刷新</RefreshHeader></template>
 *     <template #header> what scrolls above the rows </template>
 *     <template #sticky="{ isPinned }"> a bar that stays at the top; `--list-sticky-top` moves it down </template>
 *     <template #default="{ item }"><MomentCard :moment="item" /></template>
 *     <template #footer> what follows the rows: end line, empty state, spacer </template>
 *   </RecycleList>
 *
 * - It fills its parent's height. Only rows near the view exist; what a row must remember while it is out of sight
 *   lies in `rowState`. Rows may have any height and may change it.
 * - `scroll` gives px from the top. `loadMore` comes from scrolling alone; `endInView` also tells of a list that shows
 *   and is not full.
 * - Items are told apart by their `id` or by `key-of`. One that is taken out leaves smoothly.
 * - A list with another `key` starts anew. `RecycleListHandle` is what its template ref offers.
 */
export { default as RecycleList } from './RecycleList.vue'
export { default as RefreshHeader } from './RefreshHeader.vue'
export { rowState } from './ListRow'

export interface RecycleListHandle {
  resetLoadMore(): void
  scrollToTop(animated?: boolean): void
  /** For other rows under a pinned bar: to be read from their beginning. */
  scrollToRows(): void
}
