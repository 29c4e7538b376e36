import { onScopeDispose, ref, shallowRef } from 'vue'
import { pause } from '@/kit/pause'

export interface ListPage<Item> {
  items?: Item[]
  /** Where the next page begins; missing or empty at the end. */
  next?: string
}

interface PagedListOptions<Item, Question> {
  /** Asks the service; the first page has an empty cursor. Nothing for a failure, of which the person has heard. */
  fetch: (cursor: string, question: Question) => Promise<ListPage<Item> | undefined>
  /** What a first page is asked for. Further pages go with the question that filled the list. */
  question?: () => Question
  /** A page as it is known from earlier. A first page from here shows at once and is then asked for anew. */
  recall?: (cursor: string) => ListPage<Item> | undefined
  /** A page with fewer items is the last one, whatever its cursor says. */
  fullPage?: number
  /** Puts the items in order; without it they stand as the pages bring them. */
  order?: (one: Item, other: Item) => number
}

/** `ready`: more may be asked for. `failed`: the page asked for last did not come and may be asked for again. */
export type ListState = 'ready' | 'loading' | 'ended' | 'failed'

type Change<Item> = (items: Item[]) => Item[]

/** Where a page begins, and what it is asked for. */
interface Place<Question> {
  cursor: string
  question: Question
}

/** Between a page that was at hand and the question whether it still holds, in ms. */
const RENEWAL_DELAY = 180
/** How long a refresh shows after its end, in ms. */
const SETTLING = 150

/**
 * A list that comes page by page.
 *
 *   const { items, state, loadMore, refresh, reset } = usePagedList<Topic>({
 *     async fetch(cursor) {
 *       const [, data] = await call('topics', { keyword: keyword.value, cursor }, { isShowToast: false })
 *       return data && { items: data.topics, next: data.next_cursor }
 *     },
 *   })
 *   watch(keyword, () => (reset(), loadMore()), { immediate: true })
 *
 * What fails changes nothing that shows. An answer to a question that no longer stands is dropped.
 */
export function usePagedList<Item extends { id?: string }, Question = void>(
  options: PagedListOptions<Item, Question>,
) {
  const { fetch, recall, fullPage = 1, order } = options
  const start = (): Place<Question> => ({ cursor: '', question: options.question?.() as Question })
  const items = shallowRef<Item[]>([])
  const state = ref<ListState>('ready')
  const refreshing = ref(false)
  const changes: Change<Item>[] = []
  /** Of the next page. */
  let place = start()
  /** Grows when the list begins anew: answers to earlier questions no longer count. */
  let generation = 0
  /** The first page is being asked for while an older one shows. */
  let renewal: Promise<void> | undefined
  let pulls = 0

  function take(
    { items: page = [], next = '' }: ListPage<Item>,
    { cursor, question }: Place<Question>,
    since = changes.length,
  ): void {
    place = { cursor: next, question }
    state.value = next && page.length >= fullPage ? 'ready' : 'ended'
    // What was changed here while the service was being asked, its answer does not know.
    const current = changes.slice(since).reduce((list, change) => change(list), page)
    const all = cursor ? [...items.value, ...current] : [...current]
    items.value = distinct(order ? all.sort(order) : all)
  }

  /** Answers whether a page has come; a late one leaves no trace. */
  async function ask(from: Place<Question>): Promise<boolean> {
    const [startedIn, since] = [generation, changes.length]
    const page = await fetch(from.cursor, from.question)
    if (generation !== startedIn) return true
    if (page) take(page, from, since)
    return page !== undefined
  }

  /** The first page anew. What shows stays until that has come; whatever else was asked for is dropped. */
  async function renew(delay = 0): Promise<void> {
    const startedIn = ++generation
    if (state.value === 'loading') state.value = 'ready'
    const run = (async () => {
      if (delay) await pause(delay)
      if (generation !== startedIn || (await ask(start()))) return
      if (state.value === 'ready' && !items.value.length) state.value = 'failed'
    })()
    renewal = run
    await run
    if (renewal === run) renewal = undefined
  }

  /** The next page, or the first. It begins where the page before it ends, so it waits for a renewal. */
  async function loadMore(): Promise<void> {
    while (renewal) await renewal
    if (state.value === 'loading' || state.value === 'ended') return
    const from = place.cursor ? place : start()
    const known = recall?.(from.cursor)
    if (known) {
      take(known, from)
      if (!from.cursor) void renew(RENEWAL_DELAY)
      return
    }
    state.value = 'loading'
    if (!(await ask(from))) state.value = 'failed'
  }

  /** For a pull: the first page anew, past what is known of it. */
  async function refresh(): Promise<void> {
    if (refreshing.value || state.value === 'loading') return
    const pull = ++pulls
    refreshing.value = true
    await renew()
    await pause(SETTLING)
    if (pull === pulls) refreshing.value = false
  }

  /** Empties the list for another question; `loadMore` then asks it. */
  function reset(): void {
    generation += 1
    renewal = undefined
    place = start()
    state.value = 'ready'
    refreshing.value = false
    items.value = []
  }

  /** Changes what shows, and what an answer on its way will bring. */
  function change(how: Change<Item>): void {
    changes.push(how)
    items.value = how(items.value)
  }

  onScopeDispose(() => (generation += 1))

  return { items, state, refreshing, loadMore, renew: () => renew(), refresh, reset, change }
}

/** Each item once, where it first stands; without an id it cannot be told apart and is left out. */
export function distinct<Item extends { id?: string }>(items: Item[]): Item[] {
  const byId = new Map<string, Item>()
  for (const item of items) if (item.id && !byId.has(item.id)) byId.set(item.id, item)
  return [...byId.values()]
}
