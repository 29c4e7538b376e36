import { clamp, until } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { runAndLog } from '@/kit/errors'
import { logger } from '@/kit/log'
import { pause } from '@/kit/pause'
import { showPendingChanges } from '@/utils/optimistic-update'
import { countLostAnswers } from '@/utils/request'
import { toastHelper } from '@/utils/toast'

export interface ListPage<Item> {
  items?: Item[] | null
  /** Cursor of the next page; missing or empty at the end. */
  next?: string
}

type Key = string | undefined

/** The cursor and the query of a page. The first page has an empty cursor. */
interface Position<Query> {
  cursor: string
  query: Query
}

interface NextPage<Query> extends Position<Query> {
  /** The last rows are stored ones that belong on this page or behind it. */
  replacesUnchecked?: boolean
}

interface PageRequest<Query> extends Position<Query> {
  signal: AbortSignal
  /** How many rows to ask for: `fullPage`, or more for a first page that replaces more rows. */
  limit: number
}

interface PagedListOptions<Item, Query> {
  /** Loads a page. Return undefined after an error: the list shows it, so the call needs no toast. */
  fetch: (request: PageRequest<Query>) => Promise<ListPage<Item> | undefined>
  /**
   * The query of the first page; undefined if there is nothing to load. Further pages use the query of the shown
   * rows.
   */
  query?: () => Query | undefined
  /** Reads a page from a cache. A cached first page is shown at once and then loaded again. */
  readCache?: (position: Position<Query>) => ListPage<Item> | undefined
  /** Stores all rows after each answer, with the cursor of the page behind them. */
  writeCache?: (rows: { items: Item[]; next: string }, query: Query) => void
  /** A page with fewer items is the last one, whatever its cursor is. */
  fullPage?: number
  /** Sorts the items; by default they keep the order of the pages. */
  order?: (one: Item, other: Item) => number
}

/** Returns the key of an item; by default its `id`. */
type KeyOption<Item> = 'id' extends keyof Item
  ? { keyOf?: (item: Item) => Key }
  : { keyOf: (item: Item) => Key }

/** `ready`: there are more pages. `failed`: the last page didn't load and can be loaded again. */
export type ListState = 'ready' | 'loading' | 'ended' | 'failed'

/**
 * How much a reload brings. The user stays where he is, except with `anew`:
 * - `top`: what one call brings, and more only if all that is new. Shown rows below stay.
 * - `shown`: as many rows as there are now, because the change may be further down.
 * - `anew`: the first page in place of all rows.
 */
export type Reload = 'top' | 'shown' | 'anew'

type Change<Item> = (items: Item[]) => Item[]

/** The services give no larger pages. */
const LARGEST_PAGE = 100
/** Time before a cached first page is loaded again, in ms. */
const RENEWAL_DELAY = 180
/** How long the next page waits for a running reload of the first one, in ms. */
const RENEWAL_TIMEOUT = 3000
/** How long the refresh header stays open after the answer, in ms. */
const REFRESH_END_DELAY = 150
const log = logger('[List]')

/**
 * A list that loads page by page. Show it with `PagedList`, which also loads the pages.
 *
 *   const list = usePagedList<Topic, string>({
 *     query: () => keyword.value,
 *     async fetch({ cursor, query: keyword, signal }) {
 *       const [, data] = await fetchTopics({ keyword, cursor }, { signal, isShowToast: false })
 *       return data && { items: data.topics, next: data.next_cursor }
 *     },
 *   })
 *   watch(keyword, () => list.renew())
 *
 * For another query `reset` empties the list, while `renew` keeps the rows until it is answered. A reload that fails
 * keeps them too. Answers to old queries are ignored.
 */
export function usePagedList<Item, Query = void>(
  listOptions: PagedListOptions<Item, Query> & KeyOption<Item>,
) {
  const { fullPage = 1, order } = listOptions
  const keyOf = listOptions.keyOf ?? ((item: Item) => (item as { id?: string }).id)
  const startPosition = { cursor: '' } as Position<Query>
  /** The first page for the current query; undefined if there is nothing to load. */
  function firstPosition(): Position<Query> | undefined {
    if (!listOptions.query) return startPosition
    const query = listOptions.query()
    return query === undefined ? undefined : { cursor: '', query }
  }

  const items = shallowRef<Item[]>([])
  /** The next page; undefined at the end. */
  const next = shallowRef<NextPage<Query> | undefined>(startPosition)
  /** Running requests for the first page and for a further one. A new request aborts the old one. */
  const firstRequest = shallowRef<AbortController>()
  const nextRequest = shallowRef<AbortController>()
  const hasFailed = ref(false)
  /** The last reload, if it failed. */
  let failedReload: Reload | undefined
  /** `countLostAnswers()` when the shown rows were asked for. */
  let lostAnswersBefore = countLostAnswers()
  const refreshing = ref(false)
  /** Increases when the rows are replaced by others, which should be shown from the first one. */
  const replaceCount = ref(0)
  const changes: Change<Item>[] = []
  /** The query of the shown rows. */
  let shownQuery: Query | undefined
  /** Cached rows that no answer of the service has contained yet. */
  const uncheckedKeys = shallowRef<Key[]>([])
  const isUnchecked = (item: Item) => uncheckedKeys.value.includes(keyOf(item))
  /** How many of the last rows wait for the next pages: load these before the rows are seen. */
  const uncheckedCount = computed(() => {
    const lastChecked = items.value.findLastIndex((item) => !isUnchecked(item))
    return next.value?.replacesUnchecked ? items.value.length - 1 - lastChecked : 0
  })

  const needsFirstPage = () => next.value?.cursor === ''
  const state = computed<ListState>(() => {
    if (nextRequest.value || (firstRequest.value && needsFirstPage())) return 'loading'
    if (hasFailed.value) return 'failed'
    return next.value ? 'ready' : 'ended'
  })

  async function fetch(request: PageRequest<Query>): Promise<ListPage<Item> | undefined> {
    try {
      return await listOptions.fetch(request)
    } catch (error) {
      log.error('a page was not fetched:', error)
      return undefined
    }
  }

  /** The first pages as one, with as many rows as the reload needs. */
  async function fetchFirst(
    position: Position<Query>,
    signal: AbortSignal,
    reload: Reload,
  ): Promise<ListPage<Item> | undefined> {
    const loaded: Item[] = []
    const shownCount = () => (reload === 'anew' || !isShownQuery(position.query) ? 0 : items.value.length)
    const isShown = (item: Item) => items.value.some((shown) => keyOf(shown) === keyOf(item))
    const isEnough = () => loaded.length >= shownCount() || (reload === 'top' && loaded.some(isShown))
    let cursor: string | undefined = ''
    do {
      const limit = clamp(shownCount() - loaded.length, fullPage, LARGEST_PAGE)
      const page = await fetch({ ...position, cursor, signal, limit })
      if (!page) return undefined
      const received = page.items ?? []
      loaded.push(...received)
      cursor = received.length < fullPage ? undefined : page.next
    } while (cursor && !isEnough() && !signal.aborted)
    return { items: loaded, next: cursor }
  }

  /** Shows a page. Returns false if that failed: a cached page may contain anything. */
  function showPage(
    page: ListPage<Item>,
    position: NextPage<Query>,
    { changesBefore = changes.length, replacesAll = true, isCached = false } = {},
  ): boolean {
    const isShown = runAndLog(() => {
      const received = page.items ?? []
      // A cached page may be shorter because rows were deleted.
      const isShort = !isCached && received.length < fullPage
      const isLast = !page.next || page.next === position.cursor || isShort
      // The answer doesn't include changes that were made here while the call was running.
      const current = changes.slice(changesBefore).reduce((list, change) => change(list), received)
      const { cursor, query } = position
      const start = cursor ? items.value.length - uncheckedCount.value : 0
      const [above, replaced] = [items.value.slice(0, start), items.value.slice(start)]
      const isWhole = isLast || !isShownQuery(query) || (!cursor && replacesAll)
      const below = isWhole ? [] : rowsBelow(received, replaced)
      const all = [...above, ...current, ...below]
      items.value = distinct(order ? all.sort(order) : all, keyOf)
      const keys = received.map(keyOf)
      uncheckedKeys.value = isCached
        ? [...uncheckedKeys.value, ...keys]
        : uncheckedKeys.value.filter((key) => !keys.includes(key))
      // Else more pages have been loaded, and the next one is behind them.
      if (below.every(isUnchecked))
        next.value = isLast ? undefined : { query, cursor: page.next!, replacesUnchecked: below.length > 0 }
      const rows = { items: items.value, next: next.value?.cursor ?? '' }
      if (!isCached) listOptions.writeCache?.(rows, query)
      return true
    })
    if (!isShown) return false
    if (!isShownQuery(position.query)) replaceCount.value++
    shownQuery = position.query
    hasFailed.value = false
    showPendingChanges()
    return true
  }

  const isShownQuery = (query: Query) => JSON.stringify(query) === JSON.stringify(shownQuery)

  /**
   * Those of the rows that stay below a page that replaces them: after its last row, or without `order` after the last
   * known one. If that row isn't known, others may lie between: then only unchecked rows stay, until a page has them.
   */
  function rowsBelow(page: Item[], rows: Item[]): Item[] {
    const [keys, renewed] = [rows.map(keyOf), page.map(keyOf)]
    const last = order ? page.at(-1) : page.findLast((item) => keys.includes(keyOf(item)))
    const lastIndex = last ? keys.indexOf(keyOf(last)) : -1
    if (lastIndex < 0 && !rows.every(isUnchecked)) return []
    // The last one may have moved up: then its former place says nothing.
    const isBelow = (item: Item, index: number) => ((last && order?.(item, last)) || index - lastIndex) > 0
    return rows.filter((item, index) => isBelow(item, index) && !renewed.includes(keys[index]))
  }

  /**
   * Loads the first page and returns a function that shows it, or undefined if it didn't load. For lists that must
   * appear together: `(await Promise.all([one.prepare(), other.prepare()])).forEach((show) => show?.())`. Until then
   * the list counts as loading.
   */
  async function prepare(reload: Reload = 'top', delay = 0): Promise<(() => void) | undefined> {
    const position = firstPosition()
    if (!position) {
      if (items.value.length || firstRequest.value) reset()
      return undefined
    }
    firstRequest.value?.abort()
    const request = (firstRequest.value = new AbortController())
    const { signal } = request
    // An empty result of the old query says nothing about the new one.
    if (!items.value.length && !isShownQuery(position.query)) next.value = startPosition
    if (delay) await pause(delay)
    if (signal.aborted) return undefined

    const changesBefore = changes.length
    const lostBefore = countLostAnswers()
    const page = await fetchFirst(position, signal, reload)
    if (signal.aborted) return undefined
    const end = (isShown: boolean) => {
      firstRequest.value = undefined
      failedReload = isShown ? undefined : reload
      if (isShown) lostAnswersBefore = lostBefore
      // The rows of another query must not look like the answer to this one.
      if (!isShown && !isShownQuery(position.query)) reset()
      hasFailed.value ||= !isShown && needsFirstPage()
    }
    const shown = { changesBefore, replacesAll: reload !== 'top' }
    if (page)
      return () => {
        if (signal.aborted) return
        const isShown = showPage(page, position, shown)
        end(isShown)
        // Stored rows between newer ones: the next page doesn't tell of them.
        if (isShown && items.value.some(isUnchecked) && !uncheckedCount.value) void renew('shown')
      }
    end(false)
    return undefined
  }

  /** Loads the first page again, not from the cache. The rows stay until the answer arrives. */
  async function renew(reload?: Reload, delay?: number): Promise<void> {
    const showFirst = await prepare(reload, delay)
    showFirst?.()
  }

  /**
   * Loads the next page, or the first one. Waits for a running reload, because the next page starts where the first
   * one ends.
   */
  async function loadMore(): Promise<void> {
    if (state.value === 'loading' || !next.value) return
    if (needsFirstPage()) {
      const position = firstPosition()
      const cached = position && readCache(position)
      const isShown = cached && showPage(cached, position, { isCached: true })
      return renew('top', isShown ? RENEWAL_DELAY : 0)
    }
    const request = (nextRequest.value = new AbortController())
    const { signal } = request
    if (firstRequest.value) await until(firstRequest).toBe(undefined, { timeout: RENEWAL_TIMEOUT })
    while (!signal.aborted && next.value) {
      const position: Position<Query> = next.value
      const changesBefore = changes.length
      const cached = readCache(position)
      if (cached && showPage(cached, position, { isCached: true })) break
      const page = await fetch({ ...position, signal, limit: fullPage })
      if (signal.aborted) return
      // A first page that arrived meanwhile may have another next page.
      if (position !== next.value) continue
      hasFailed.value = !page || !showPage(page, position, { changesBefore })
      // The service answers again: the rows above are still the old ones.
      if (failedReload && !hasFailed.value) renewIfFailed()
      break
    }
    if (!signal.aborted) nextRequest.value = undefined
  }

  const readCache = (position: Position<Query>) => runAndLog(() => listOptions.readCache?.(position))

  /** For a pull: replaces all rows. */
  async function refresh(): Promise<void> {
    if (refreshing.value) return
    refreshing.value = true
    await renew('anew')
    // Another reload may be running by now.
    await until(firstRequest).toBe(undefined)
    await pause(REFRESH_END_DELAY)
    refreshing.value = false
    // The rows are still there, so nothing else would tell.
    if (failedReload && state.value !== 'failed') toastHelper.showToast({ title: '网络开小差了' })
  }

  function abort(): void {
    for (const request of [firstRequest, nextRequest]) {
      request.value?.abort()
      request.value = undefined
    }
  }

  /**
   * A reload that is still missing: one has failed, or a tap had no answer, but may have changed something. It never
   * moves the user, who may have read on since he pulled.
   */
  function missingReload(): Reload | undefined {
    if (firstRequest.value) return undefined
    if (failedReload) return failedReload === 'shown' ? 'shown' : 'top'
    return countLostAnswers() > lostAnswersBefore && !needsFirstPage() ? 'top' : undefined
  }

  /** For the moment when the list is seen again or the network is back. */
  function renewIfFailed(): void {
    const reload = missingReload()
    if (reload) void renew(reload)
    else if (hasFailed.value) void loadMore()
  }

  /** Starts with a first page that came with something else, like the first replies of a comment. */
  function start(page: ListPage<Item>): void {
    const position = firstPosition()
    if (!position) return
    abort()
    showPage(page, position)
  }

  /** Empties the list for another query. */
  function reset(): void {
    abort()
    next.value = startPosition
    hasFailed.value = false
    refreshing.value = false
    replaceCount.value++
    uncheckedKeys.value = []
    items.value = []
  }

  /** Changes the shown rows, and the rows of answers that are still on their way. */
  function change(apply: Change<Item>): void {
    changes.push(apply)
    items.value = apply(items.value)
  }

  onScopeDispose(abort)

  return {
    ...{ items, state, refreshing, replaceCount, uncheckedCount, keyOf },
    ...{ loadMore, start, refresh, reset, change, missingReload, renewIfFailed },
    renew: (reload?: Reload) => renew(reload),
    prepare: (reload?: Reload) => prepare(reload),
  }
}

export type PagedList<Item> = Pick<
  ReturnType<typeof usePagedList<Item, unknown>>,
  | 'items'
  | 'state'
  | 'refreshing'
  | 'replaceCount'
  | 'uncheckedCount'
  | 'keyOf'
  | 'loadMore'
  | 'refresh'
  | 'renewIfFailed'
>

/** Removes duplicates: keeps the newest version at the first position. Items without a key are left out. */
export function distinct<Item>(items: Item[], keyOf: (item: Item) => Key): Item[] {
  const byKey = new Map<Key, Item>()
  for (const item of items) if (keyOf(item)) byKey.set(keyOf(item), item)
  return [...byKey.values()]
}
