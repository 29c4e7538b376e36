import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { optimisticUpdate } from '@/utils/optimistic-update'
import { NO_ANSWER, type RequestConfig, setConfig, showError } from '@/utils/request'
import { afterTop } from './after-top'
import { type ListPage, usePagedList } from './usePagedList'

interface Note {
  id?: string
  at?: number
}
type Answer = ListPage<Note> | undefined

/** A service whose answers each test sends. */
interface Request {
  cursor: string
  query: string
  signal: AbortSignal
  limit: number
}
let requests: (Request & { answer: (page?: Answer) => Promise<void> })[] = []
const fetch = (position: Request) =>
  new Promise<Answer>((resolve) =>
    requests.push({
      ...position,
      answer: async (page) => {
        resolve(page)
        await vi.advanceTimersByTimeAsync(0)
      },
    }),
  )
const page = (ids: string, next?: string): ListPage<Note> => ({ items: [...ids].map((id) => ({ id })), next })
const newList = (options = {}) => {
  const scope = effectScope()
  const list = scope.run(() => usePagedList<Note, string>({ fetch, ...options }))!
  return { ...list, close: () => scope.stop(), text: () => list.items.value.map(({ id }) => id).join('') }
}

beforeEach(() => {
  vi.useFakeTimers()
  requests = []
})
afterEach(() => void vi.useRealTimers())

test('pages are joined without duplicates until the last one', async () => {
  const { loadMore, text, state } = newList()
  void loadMore()
  void loadMore()
  expect(requests).toHaveLength(1)
  await requests[0]!.answer({ ...page('abc', 'c1'), items: [...page('abc').items!, {}] })
  void loadMore()
  expect(requests[1]!.cursor).toBe('c1')
  await requests[1]!.answer(page('cd'))
  expect(text()).toBe('abcd')
  expect(state.value).toBe('ended')
  await loadMore()
  expect(requests).toHaveLength(2)
})

test.each([
  ['a full page with a cursor', page('abc', 'c1'), 'ready'],
  ['a short page with a cursor', page('ab', 'c1'), 'ended'],
  ['a full page without', page('abc'), 'ended'],
  ['nothing', {}, 'ended'],
  ['a failure', undefined, 'failed'],
])('after %s the list is %3$s', async (_, answer, expected) => {
  const { loadMore, state } = newList({ fullPage: 3 })
  void loadMore()
  await requests[0]!.answer(answer)
  expect(state.value).toBe(expected)
})

test('a failed page changes nothing and can be loaded again', async () => {
  const { loadMore, refresh, refreshing, text, state } = newList()
  void loadMore()
  await requests[0]!.answer(page('ab', 'c1'))
  void refresh()
  await requests[1]!.answer()
  await vi.advanceTimersByTimeAsync(150)
  expect([text(), state.value, refreshing.value]).toEqual(['ab', 'ready', false])
  void loadMore()
  await requests[2]!.answer()
  expect([text(), state.value]).toEqual(['ab', 'failed'])
  void loadMore()
  expect(requests[3]!.cursor).toBe('c1')
})

test('answers to old queries are ignored', async () => {
  const { loadMore, reset, renew, text } = newList()
  void loadMore()
  reset()
  void loadMore()
  await requests[1]!.answer(page('new', 'c1'))
  await requests[0]!.answer(page('old'))
  expect(text()).toBe('new')
  void loadMore()
  void renew()
  await requests[3]!.answer(page('first', 'c2'))
  await requests[2]!.answer(page('second'))
  expect(text()).toBe('first')
})

test('a query that fails does not leave the rows of another one as its result', async () => {
  let query = 'sea'
  const { loadMore, renew, state, text } = newList({ query: () => query })
  void loadMore()
  await requests[0]!.answer(page('ab', 'c1'))
  query = 'hills'
  void renew()
  await requests[1]!.answer()
  expect([state.value, text()]).toEqual(['failed', ''])
  void loadMore()
  await requests[2]!.answer(page('c'))
  expect(requests.map(({ cursor, query }) => cursor + query)).toEqual(['sea', 'hills', 'hills'])
  expect(text()).toBe('c')
})

test('without a query there are no rows, also if an answer was on its way', async () => {
  let query: string | undefined = 'sea'
  const { loadMore, renew, text } = newList({ query: () => query })
  void loadMore()
  await requests[0]!.answer(page('ab', 'c1'))
  void renew()
  query = undefined
  void renew()
  await requests[1]!.answer(page('cd'))
  expect(text()).toBe('')
})

test('a cached page that has become shorter is not the last one', async () => {
  const { loadMore, state } = newList({ fullPage: 3, readCache: () => page('ab', 'c1') })
  void loadMore()
  await vi.advanceTimersByTimeAsync(0)
  expect(state.value).toBe('ready')
})

test('a pull ends, even if something else reloads the list meanwhile', async () => {
  const { loadMore, refresh, renew, refreshing } = newList()
  void loadMore()
  await requests[0]!.answer(page('ab'))
  void refresh()
  void renew()
  expect(refreshing.value).toBe(true)
  for (const { answer } of requests.slice(1)) await answer(page('ab'))
  await vi.advanceTimersByTimeAsync(150)
  expect(refreshing.value).toBe(false)
})

test('a cached page is shown at once, and the next one waits until it was reloaded', async () => {
  const known: Record<string, Answer> = { '': page('old', 'c1') }
  const { loadMore, text } = newList({ readCache: ({ cursor }: { cursor: string }) => known[cursor] })
  void loadMore()
  expect(text()).toBe('old')
  void loadMore()
  await vi.advanceTimersByTimeAsync(180)
  expect(requests.map(({ cursor }) => cursor)).toEqual([''])
  await requests[0]!.answer(page('new', 'c2'))
  expect(text()).toBe('newold')
  expect(requests[1]!.cursor).toBe('c2')
})

const storedPage = { readCache: ({ cursor }: Request) => (cursor ? undefined : page('abcd', 'c1')) }

test('stored rows that new ones have pushed down stay until the next page tells which are still there', async () => {
  const { loadMore, renew, text, uncheckedCount } = newList(storedPage)
  void loadMore()
  await vi.advanceTimersByTimeAsync(180)
  await requests[0]!.answer(page('xya', 'c2'))
  expect([text(), uncheckedCount.value]).toEqual(['xyabcd', 3])
  void renew()
  await requests[1]!.answer(page('wxy', 'c3'))
  void loadMore()
  expect(requests[2]!.cursor).toBe('c2')
  await requests[2]!.answer(page('bde'))
  expect([text(), uncheckedCount.value]).toEqual(['wxyabde', 0])
})

test('a stored row that the user has brought to the top stays there', async () => {
  const { loadMore, change, text } = newList(storedPage)
  void loadMore()
  await vi.advanceTimersByTimeAsync(180)
  await requests[0]!.answer(page('xya', 'c2'))
  change((notes) => [{ id: 'c' }, ...notes.filter(({ id }) => id !== 'c')])
  void loadMore()
  await requests[1]!.answer(page('bd'))
  expect(text()).toBe('cxyabd')
})

test('stored rows also stay if a whole page of new ones has come', async () => {
  const { loadMore, text } = newList(storedPage)
  void loadMore()
  await vi.advanceTimersByTimeAsync(180)
  await requests[0]!.answer(page('wxyz', 'c2'))
  expect(text()).toBe('wxyzabcd')
  void loadMore()
  await requests[1]!.answer(page('abd'))
  expect(text()).toBe('wxyzabd')
})

test('a first page that was refused is asked for again as soon as the next one has come', async () => {
  const { loadMore, text } = newList(storedPage)
  void loadMore()
  await vi.advanceTimersByTimeAsync(180)
  await requests[0]!.answer()
  void loadMore()
  await requests[1]!.answer(page('efg', 'c2'))
  await requests[2]!.answer(page('xabd', 'c3'))
  expect([text(), requests.length]).toEqual(['xabdefg', 3])
})

test('an answer that cannot be shown over stored rows is not asked for again and again', async () => {
  const { loadMore, text } = newList(storedPage)
  void loadMore()
  await vi.advanceTimersByTimeAsync(180)
  await requests[0]!.answer({ items: [null] } as unknown as Answer)
  expect([text(), requests.length]).toEqual(['abcd', 1])
})

test('a reader far down in stored rows stays there while page after page is checked', async () => {
  const known: Record<string, Answer> = {
    '': page('abc', 'c1'),
    c1: page('def', 'c2'),
    c2: page('ghi', 'c3'),
  }
  const { loadMore, renew, text } = newList({ readCache: ({ cursor }: Request) => known[cursor] })
  void loadMore()
  await vi.advanceTimersByTimeAsync(180)
  await requests[0]!.answer()
  for (const _ of [1, 2]) {
    void loadMore()
    await vi.advanceTimersByTimeAsync(0)
  }
  expect(text()).toBe('abcdefghi')
  for (const cursor of Object.keys(known)) delete known[cursor]
  void renew()
  await requests[1]!.answer(page('xac', 'n1'))
  expect(text()).toBe('xacdefghi')
  void loadMore()
  await requests[2]!.answer(page('yef', 'n2'))
  expect(text()).toBe('xacyefghi')
  void loadMore()
  await requests[3]!.answer(page('gi'))
  expect(text()).toBe('xacyefgi')
})

test('if the first page comes after the next one, all rows are loaded again to find those that are gone', async () => {
  const { loadMore, text } = newList(storedPage)
  void loadMore()
  void loadMore()
  await vi.advanceTimersByTimeAsync(3000)
  await requests[1]!.answer(page('efg', 'c2'))
  await requests[0]!.answer(page('xya', 'c3'))
  expect(text()).toBe('xyabcdefg')
  await requests[2]!.answer(page('xyabdefgh', 'c2'))
  expect([text(), requests.length]).toEqual(['xyabdefgh', 3])
})

test('an item that was removed during a call does not come back', async () => {
  const { loadMore, renew, change, text, state } = newList({ fullPage: 3 })
  void loadMore()
  await requests[0]!.answer(page('abc', 'c1'))
  void renew()
  change((notes) => notes.filter(({ id }) => id !== 'b'))
  await requests[1]!.answer(page('abc', 'c1'))
  expect([text(), state.value]).toEqual(['ac', 'ready'])
})

test('sorting covers all pages and keeps the order of equal items', async () => {
  const { loadMore, text } = newList({ order: (one: Note, other: Note) => other.at! - one.at! })
  void loadMore()
  await requests[0]!.answer({
    items: [
      { id: 'b', at: 2 },
      { id: 'd', at: 1 },
    ],
    next: 'c1',
  })
  void loadMore()
  await requests[1]!.answer({
    items: [
      { id: 'c', at: 2 },
      { id: 'a', at: 3 },
    ],
  })
  expect(text()).toBe('abcd')
})

test('reloading the first page keeps the pages below it; a pull replaces all; what shows is stored', async () => {
  const stored: string[] = []
  const writeCache = ({ items, next }: { items: Note[]; next: string }) =>
    stored.push(items.map(({ id }) => id).join('') + next)
  const { loadMore, renew, refresh, text } = newList({ writeCache })
  void loadMore()
  await requests[0]!.answer(page('bcd', 'c1'))
  void loadMore()
  await requests[1]!.answer(page('efg', 'c2'))
  void renew()
  // Meanwhile "a" was added and "c" removed.
  await requests[2]!.answer(page('abd', 'c1'))
  expect(text()).toBe('abdefg')
  void loadMore()
  expect(requests[3]!.cursor).toBe('c2')
  await requests[3]!.answer(page('h', 'c3'))
  void refresh()
  await requests[4]!.answer(page('abd', 'c1'))
  expect(text()).toBe('abd')
  expect(stored).toEqual(['bcdc1', 'bcdefgc2', 'abdefgc2', 'abdefghc3', 'abdc1'])
})

test.each([
  ['a row that has moved up takes none away', 'a90 d85', 'adbc'],
  ['the last row goes if another phone has deleted it', 'a90 c70', 'acd'],
  ['none below stay if others may lie between', 'a90 e75', 'ae'],
])('reloading the first page of a sorted list: %s', async (_, answer, expected) => {
  const rows = (text: string) =>
    [...text.matchAll(/(\w)(\d+)/g)].map(([, id, at]) => ({ id, at: Number(at) }))
  const { loadMore, renew, text } = newList({ order: (one: Note, other: Note) => other.at! - one.at! })
  void loadMore()
  await requests[0]!.answer({ items: rows('a90 b80'), next: 'c1' })
  void loadMore()
  await requests[1]!.answer({ items: rows('c70 d60'), next: 'c2' })
  void renew()
  await requests[2]!.answer({ items: rows(answer), next: 'c3' })
  expect(text()).toBe(expected)
})

test('after a change somewhere in the list as many rows are loaded again', async () => {
  const { loadMore, renew, text } = newList()
  void loadMore()
  await requests[0]!.answer(page('abc', 'c1'))
  void loadMore()
  await requests[1]!.answer(page('def', 'c2'))
  void renew('shown')
  await requests[2]!.answer(page('abe', 'c3'))
  expect(text()).toBe('abcdef')
  await requests[3]!.answer(page('cdf', 'c4'))
  expect(text()).toBe('abecdf')
  void loadMore()
  expect(requests.map(({ cursor, limit }) => `${cursor} ${limit}`)).toEqual([
    ' 1',
    'c1 1',
    ' 6',
    'c3 3',
    'c4 1',
  ])
})

test('a user far down stays there when another phone has added more than a page', async () => {
  const { loadMore, renew, text } = newList()
  void loadMore()
  await requests[0]!.answer(page('abc', 'c1'))
  void loadMore()
  await requests[1]!.answer(page('def', 'c2'))
  void renew()
  await requests[2]!.answer(page('xyz', 'c3'))
  await requests[3]!.answer(page('abc', 'c4'))
  expect(text()).toBe('xyzabcdef')
  void loadMore()
  expect(requests[4]!.cursor).toBe('c2')
})

test('a list that is seen again catches up on what it has missed', async () => {
  const { loadMore, renew, renewIfFailed, text } = newList()
  void loadMore()
  await requests[0]!.answer(page('ab'))
  renewIfFailed()
  expect(requests).toHaveLength(1)
  void renew('anew')
  await requests[1]!.answer()
  renewIfFailed()
  renewIfFailed()
  await requests[2]!.answer(page('c'))
  expect([text(), requests.length]).toEqual(['c', 3])
  // The service may have done what the user has asked for.
  setConfig({ showToast: () => {} } as unknown as RequestConfig)
  showError({ code: NO_ANSWER, message: 'lost' })
  renewIfFailed()
  await requests[3]!.answer(page('cd'))
  renewIfFailed()
  expect([text(), requests.length]).toEqual(['cd', 4])
})

test('the next page waits at most three seconds for a slow reload, which still counts', async () => {
  const known: Record<string, Answer> = { '': page('bcd', 'c1'), c1: page('efg', 'c2') }
  const { loadMore, text, state } = newList({ readCache: ({ cursor }: Request) => known[cursor] })
  void loadMore()
  void loadMore()
  await vi.advanceTimersByTimeAsync(2999)
  expect([text(), state.value]).toEqual(['bcd', 'loading'])
  await vi.advanceTimersByTimeAsync(1)
  expect([text(), state.value]).toEqual(['bcdefg', 'ready'])
  await requests[0]!.answer(page('abc', 'c1'))
  expect(text()).toBe('abcdefg')
})

const broken = () => {
  throw new Error('broken')
}
test.each([
  ['a service function that throws', { fetch: broken }, 'failed', ''],
  ['rows that cannot be ordered', { order: broken }, 'failed', ''],
  ['a broken store', { readCache: broken }, 'ended', 'ab'],
  ['a stored page of another form', { readCache: () => ({ items: {} }) }, 'ended', 'ab'],
])('%s does not break the list', async (_, options, expected, rows) => {
  const { loadMore, text, state } = newList(options)
  for (const turn of [0, 1]) {
    void loadMore()
    await vi.advanceTimersByTimeAsync(0)
    await requests[turn]?.answer(page('ab'))
    expect([state.value, text()]).toEqual([expected, rows])
  }
})

test('an empty list can be null', async () => {
  const { loadMore, state } = newList()
  void loadMore()
  await requests[0]!.answer({ items: null, next: 'c1' })
  expect(state.value).toBe('ended')
})

test('a list that was emptied or closed makes no more calls', async () => {
  const { loadMore, reset, close } = newList({
    readCache: ({ cursor }: Request) => (cursor ? undefined : page('ab', 'c1')),
  })
  void loadMore()
  await vi.advanceTimersByTimeAsync(180)
  reset()
  expect(requests[0]!.signal.aborted).toBe(true)
  void loadMore()
  void loadMore()
  close()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(requests).toHaveLength(1)
})

test('nothing is loaded without a query', async () => {
  let query = ''
  const { loadMore, renew, refresh, refreshing } = newList({ query: () => query || undefined })
  void [loadMore(), renew(), refresh()]
  await vi.advanceTimersByTimeAsync(150)
  expect([requests.length, refreshing.value]).toEqual([0, false])
  query = 'sea'
  void loadMore()
  expect(requests).toHaveLength(1)
})

test('a given first page is not loaded', async () => {
  const { start, loadMore, text } = newList()
  start(page('ab', 'c1'))
  void loadMore()
  expect([text(), requests[0]!.cursor]).toEqual(['ab', 'c1'])
})

test('two lists can appear together', async () => {
  const lists = [newList(), newList()]
  const prepared = Promise.all(lists.map((list) => list.prepare()))
  await requests[0]!.answer(page('ab'))
  expect([lists[0]!.text(), lists[0]!.state.value]).toEqual(['', 'loading'])
  await requests[1]!.answer(page('cd'))
  for (const show of await prepared) show!()
  expect(lists.map(({ text }) => text())).toEqual(['ab', 'cd'])
})

test('a change without an answer yet survives a reload, and is sent only once', async () => {
  const { items, loadMore, renew, change } = newList()
  void loadMore()
  await requests[0]!.answer(page('ab'))
  let agree = (_: object | undefined) => {}
  const like = () =>
    optimisticUpdate(
      'like a',
      (isOn) =>
        change((notes) => notes.map((note) => (note.id === 'a' ? { ...note, at: isOn ? 1 : 0 } : note))),
      () => new Promise<object | undefined>((resolve) => (agree = resolve)),
    )
  const liking = like()
  expect(await like()).toBeUndefined()
  void renew()
  await requests[1]!.answer(page('ab'))
  expect(items.value[0]!.at).toBe(1)
  void renew()
  agree({ likes: 7 })
  expect(await liking).toEqual({ likes: 7 })
  await requests[2]!.answer(page('ab'))
  expect(items.value[0]!.at).toBe(1)

  const refused = like()
  agree(undefined)
  expect(await refused).toBe(false)
  expect(items.value[0]!.at).toBe(0)
})

test('rows load with what stands above them, and wait for it', async () => {
  const isTopKnown = ref(false)
  const rows = newList()
  const { items, state, loadMore } = afterTop(rows, () => isTopKnown.value)
  expect(state.value, 'something must load it').toBe('ready')
  void loadMore()
  await requests[0]!.answer(page('ab', 'c1'))
  expect([items.value.length, state.value]).toEqual([0, 'loading'])
  isTopKnown.value = true
  await vi.advanceTimersByTimeAsync(0)
  isTopKnown.value = false
  expect([items.value.length, state.value], 'also while the top loads again').toEqual([2, 'ready'])

  rows.reset()
  await vi.advanceTimersByTimeAsync(0)
  void loadMore()
  await requests[1]!.answer(page('cd'))
  expect(items.value, 'when both begin anew').toEqual([])
  isTopKnown.value = true
  await vi.advanceTimersByTimeAsync(0)
  expect(items.value).toHaveLength(2)
})

test('rows wait only a second for a top that does not come', async () => {
  const rows = newList()
  const { items, loadMore } = afterTop(rows, () => false)
  void loadMore()
  await vi.advanceTimersByTimeAsync(5000)
  await requests[0]!.answer(page('ab'))
  expect(items.value).toEqual([])
  await vi.advanceTimersByTimeAsync(1000)
  expect(items.value).toHaveLength(2)
})
