import { until } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { attempt } from '@/kit/errors'
import { logger } from '@/kit/log'
import { pause } from '@/kit/pause'
import { showWaitingChanges } from '@/utils/at-once'

export interface ListPage<Item> {
  items?: Item[] | null
  /** Where the next page begins; missing or empty at the end. */
  next?: string
}

type Key = string | undefined

/** Where a page begins, and what it is asked for. The first page has an empty cursor. */
interface Place<Question> {
  cursor: string
  question: Question
}

interface PagedListOptions<Item, Question> {
  /** Asks the service for a page. Nothing for a failure: the list tells it, so the call shows no toast. */
  fetch: (place: Place<Question> & { signal: AbortSignal }) => Promise<ListPage<Item> | undefined>
  /**
   * What a first page is asked for; undefined while there is nothing to ask. Further pages go with the question that
   * filled the list.
   */
  question?: () => Question | undefined
  /** A page as it is known from earlier. A first page from here shows at once and is then asked for anew. */
  recall?: (place: Place<Question>) => ListPage<Item> | undefined
  /** A page with fewer items is the last one, whatever its cursor says. */
  fullPage?: number
  /** Puts the items in order; without it they stand as the pages bring them. */
  order?: (one: Item, other: Item) => number
}

/** Tells items apart; without it they do so by their `id`. */
type KeyOption<Item> = 'id' extends keyof Item
  ? { keyOf?: (item: Item) => Key }
  : { keyOf: (item: Item) => Key }

/** `ready`: more may be asked for. `failed`: the page asked for last did not come and may be asked for again. */
export type ListState = 'ready' | 'loading' | 'ended' | 'failed'

interface Renewal {
  /** After a change that may lie further down: the first page replaces all rows. Else the pages below it stay. */
  isAnew?: boolean
}

type Change<Item> = (items: Item[]) => Item[]

/** Between a page that was at hand and the question whether it still holds, in ms. */
const RENEWAL_DELAY = 180
/** How long a further page waits for the first one that is being renewed, in ms. */
const RENEWAL_PATIENCE = 3000
/** How long a refresh shows after its end, in ms. */
const SETTLING = 150
const log = logger('[List]')

/**
 * A list that comes page by page, mostly shown by `PagedList`, which also asks for the pages.
 *
 *   const list = usePagedList<Topic, string>({
 *     question: () => keyword.value,
 *     async fetch({ cursor, question: keyword, signal }) {
 *       const [, data] = await call('topics', { keyword, cursor }, { signal, isShowToast: false })
 *       return data && { items: data.topics, next: data.next_cursor }
 *     },
 *   })
 *   watch(keyword, () => list.renew())
 *
 * For another question `reset` empties the list, while `renew` leaves what shows until the answer is there. What fails
 * changes nothing that shows. An answer to a question that no longer stands is dropped.
 */
export function usePagedList<Item, Question = void>(
  options: PagedListOptions<Item, Question> & KeyOption<Item>,
) {
  const { fullPage = 1, order } = options
  const keyOf = options.keyOf ?? ((item: Item) => (item as { id?: string }).id)
  const beginning = { cursor: '' } as Place<Question>
  /** The first page for the present question; nothing while there is nothing to ask. */
  function firstPlace(): Place<Question> | undefined {
    if (!options.question) return beginning
    const question = options.question()
    return question === undefined ? undefined : { cursor: '', question }
  }

  const items = shallowRef<Item[]>([])
  /** Where the next page begins; nothing at the end. */
  const next = shallowRef<Place<Question> | undefined>(beginning)
  /** What the service is being asked for: the first page, a further one. Whatever replaces a request aborts it. */
  const first = shallowRef<AbortController>()
  const further = shallowRef<AbortController>()
  const hasFailed = ref(false)
  const refreshing = ref(false)
  /** Grows with every beginning of other rows, which are read from the first one. */
  const beginnings = ref(0)
  const changes: Change<Item>[] = []
  /** What the rows have been asked for. */
  let answered: Question | undefined

  const hasNothingYet = () => next.value?.cursor === ''
  const state = computed<ListState>(() => {
    if (further.value || (first.value && hasNothingYet())) return 'loading'
    if (hasFailed.value) return 'failed'
    return next.value ? 'ready' : 'ended'
  })

  async function fetch(place: Place<Question>, signal: AbortSignal): Promise<ListPage<Item> | undefined> {
    try {
      return await options.fetch({ ...place, signal })
    } catch (error) {
      log.error('a page was not fetched:', error)
      return undefined
    }
  }

  /** Answers whether the page could be shown: one that was stored long ago may hold anything. */
  function show(
    page: ListPage<Item>,
    place: Place<Question>,
    since = changes.length,
    isAnew = true,
  ): boolean {
    const isShown = attempt(() => {
      const received = page.items ?? []
      const isLast = !page.next || page.next === place.cursor || received.length < fullPage
      // What was changed here while the service was being asked, its answer does not know.
      const current = changes.slice(since).reduce((list, change) => change(list), received)
      const above = place.cursor ? items.value : []
      const below = place.cursor || isAnew || isLast || !isAnswered(place.question) ? [] : rowsBelow(current)
      const all = [...above, ...current, ...below]
      items.value = distinct(order ? all.sort(order) : all, keyOf)
      if (!below.length) next.value = isLast ? undefined : { ...place, cursor: page.next! }
      return true
    })
    if (!isShown) return false
    if (!isAnswered(place.question)) beginnings.value++
    answered = place.question
    hasFailed.value = false
    showWaitingChanges()
    return true
  }

  const isAnswered = (question: Question) => JSON.stringify(question) === JSON.stringify(answered)

  /** The rows that stay below a renewed first page: those after the last one that it brings again. */
  function rowsBelow(page: Item[]): Item[] {
    const [keys, renewed] = [items.value.map(keyOf), page.map(keyOf)]
    const last = keys.indexOf(renewed.findLast((key) => keys.includes(key)))
    return last < 0 ? [] : items.value.filter((_, index) => index > last && !renewed.includes(keys[index]))
  }

  /**
   * Asks for the first page and answers a function that shows it, or nothing when it did not come. For lists that
   * appear together: `const shows = await Promise.all([one.prepare(), other.prepare()])`.
   */
  async function prepare({ isAnew = false }: Renewal = {}, delay = 0): Promise<(() => void) | undefined> {
    const place = firstPlace()
    if (!place) return undefined
    first.value?.abort()
    const request = (first.value = new AbortController())
    const { signal } = request
    // That there was nothing for the former question says nothing about this one.
    if (!items.value.length && !isAnswered(place.question)) next.value = beginning
    if (delay) await pause(delay)
    if (signal.aborted) return undefined

    const since = changes.length
    const page = await fetch(place, signal)
    if (signal.aborted) return undefined
    const end = (isShown: boolean) => {
      first.value = undefined
      hasFailed.value ||= !isShown && hasNothingYet()
    }
    if (page) return () => void (signal.aborted || end(show(page, place, since, isAnew)))
    end(false)
    return undefined
  }

  /** Asks whether what shows still holds, past what is stored. It stays until the answer is there. */
  async function renew(how?: Renewal, delay?: number): Promise<void> {
    const showFirst = await prepare(how, delay)
    showFirst?.()
  }

  /** The next page, or the first. It begins where the page before it ends, so it waits for a renewal. */
  async function loadMore(): Promise<void> {
    if (state.value === 'loading' || !next.value) return
    if (hasNothingYet()) {
      const place = firstPlace()
      const known = place && recall(place)
      return renew({}, known && show(known, place) ? RENEWAL_DELAY : 0)
    }
    const request = (further.value = new AbortController())
    const { signal } = request
    if (first.value) await until(first).toBe(undefined, { timeout: RENEWAL_PATIENCE })
    while (!signal.aborted && next.value) {
      const place: Place<Question> = next.value
      const since = changes.length
      const known = recall(place)
      if (known && show(known, place)) break
      const page = await fetch(place, signal)
      if (signal.aborted) return
      // A first page that came meanwhile may lead elsewhere.
      if (place !== next.value) continue
      hasFailed.value = !page || !show(page, place, since)
      break
    }
    if (!signal.aborted) further.value = undefined
  }

  const recall = (place: Place<Question>) => attempt(() => options.recall?.(place))

  /** For a pull: the list begins anew. */
  async function refresh(): Promise<void> {
    if (refreshing.value) return
    refreshing.value = true
    await renew({ isAnew: true })
    // Something else may be renewing the list by now.
    await until(first).toBe(undefined)
    await pause(SETTLING)
    refreshing.value = false
  }

  function abort(): void {
    for (const request of [first, further]) {
      request.value?.abort()
      request.value = undefined
    }
  }

  /** Begins with a first page that came with something else, as the first replies come with their comment. */
  function start(page: ListPage<Item>): void {
    const place = firstPlace()
    if (!place) return
    abort()
    show(page, place)
  }

  /** Empties the list for another question. */
  function reset(): void {
    abort()
    next.value = beginning
    hasFailed.value = false
    refreshing.value = false
    beginnings.value++
    items.value = []
  }

  /** Changes what shows, and what an answer on its way will bring. */
  function change(how: Change<Item>): void {
    changes.push(how)
    items.value = how(items.value)
  }

  onScopeDispose(abort)

  return {
    ...{ items, state, refreshing, beginnings, keyOf },
    ...{ loadMore, start, refresh, reset, change },
    renew: (how?: Renewal) => renew(how),
    prepare: (how?: Renewal) => prepare(how),
  }
}

export type PagedList<Item> = Pick<
  ReturnType<typeof usePagedList<Item, unknown>>,
  'items' | 'state' | 'refreshing' | 'beginnings' | 'keyOf' | 'loadMore' | 'refresh'
>

/** Each item once, as it came last and where it first stands; without a key it cannot be told apart and is left out. */
export function distinct<Item>(items: Item[], keyOf: (item: Item) => Key): Item[] {
  const byKey = new Map<Key, Item>()
  for (const item of items) if (keyOf(item)) byKey.set(keyOf(item), item)
  return [...byKey.values()]
}
