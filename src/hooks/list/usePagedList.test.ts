import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { atOnce } from '@/utils/at-once'
import { type ListPage, usePagedList } from './usePagedList'

interface Note {
  id?: string
  at?: number
}
type Answer = ListPage<Note> | undefined

/** A service whose answers come when the test says so. */
interface Asked {
  cursor: string
  question: string
  signal: AbortSignal
}
let asked: (Asked & { answer: (page?: Answer) => Promise<void> })[] = []
const fetch = (place: Asked) =>
  new Promise<Answer>((resolve) =>
    asked.push({
      ...place,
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
  return { ...list, close: () => scope.stop(), shown: () => list.items.value.map(({ id }) => id).join('') }
}

beforeEach(() => {
  vi.useFakeTimers()
  asked = []
})
afterEach(() => void vi.useRealTimers())

test('pages join without a seam until the last one', async () => {
  const { loadMore, shown, state } = newList()
  void loadMore()
  void loadMore()
  expect(asked).toHaveLength(1)
  await asked[0]!.answer({ ...page('abc', 'c1'), items: [...page('abc').items!, {}] })
  void loadMore()
  expect(asked[1]!.cursor).toBe('c1')
  await asked[1]!.answer(page('cd'))
  expect(shown()).toBe('abcd')
  expect(state.value).toBe('ended')
  await loadMore()
  expect(asked).toHaveLength(2)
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
  await asked[0]!.answer(answer)
  expect(state.value).toBe(expected)
})

test('what fails changes nothing, and is asked for again where it was', async () => {
  const { loadMore, refresh, refreshing, shown, state } = newList()
  void loadMore()
  await asked[0]!.answer(page('ab', 'c1'))
  void refresh()
  await asked[1]!.answer()
  await vi.advanceTimersByTimeAsync(150)
  expect([shown(), state.value, refreshing.value]).toEqual(['ab', 'ready', false])
  void loadMore()
  await asked[2]!.answer()
  expect([shown(), state.value]).toEqual(['ab', 'failed'])
  void loadMore()
  expect(asked[3]!.cursor).toBe('c1')
})

test('an answer to a question that no longer stands is dropped', async () => {
  const { loadMore, reset, renew, shown } = newList()
  void loadMore()
  reset()
  void loadMore()
  await asked[1]!.answer(page('new', 'c1'))
  await asked[0]!.answer(page('old'))
  expect(shown()).toBe('new')
  void loadMore()
  void renew()
  await asked[3]!.answer(page('first', 'c2'))
  await asked[2]!.answer(page('second'))
  expect(shown()).toBe('first')
})

test('further pages go with the question that filled the list, also when a newer one has failed', async () => {
  let question = 'sea'
  const { loadMore, renew, shown } = newList({ question: () => question })
  void loadMore()
  await asked[0]!.answer(page('ab', 'c1'))
  question = 'hills'
  void renew()
  await asked[1]!.answer()
  void loadMore()
  await asked[2]!.answer(page('c'))
  expect(asked.map(({ cursor, question }) => cursor + question)).toEqual(['sea', 'hills', 'c1sea'])
  expect(shown()).toBe('abc')
})

test('a pull ends, also when something else renews the list meanwhile', async () => {
  const { loadMore, refresh, renew, refreshing } = newList()
  void loadMore()
  await asked[0]!.answer(page('ab'))
  void refresh()
  void renew()
  expect(refreshing.value).toBe(true)
  for (const { answer } of asked.slice(1)) await answer(page('ab'))
  await vi.advanceTimersByTimeAsync(150)
  expect(refreshing.value).toBe(false)
})

test('a page that is known shows at once; the next one waits until it has been renewed', async () => {
  const known: Record<string, Answer> = { '': page('old', 'c1') }
  const { loadMore, shown } = newList({ recall: ({ cursor }: { cursor: string }) => known[cursor] })
  void loadMore()
  expect(shown()).toBe('old')
  void loadMore()
  await vi.advanceTimersByTimeAsync(180)
  expect(asked.map(({ cursor }) => cursor)).toEqual([''])
  await asked[0]!.answer(page('new', 'c2'))
  expect(shown()).toBe('new')
  expect(asked[1]!.cursor).toBe('c2')
})

test('what was taken out while the service was answering does not come back', async () => {
  const { loadMore, renew, change, shown, state } = newList({ fullPage: 3 })
  void loadMore()
  await asked[0]!.answer(page('abc', 'c1'))
  void renew()
  change((notes) => notes.filter(({ id }) => id !== 'b'))
  await asked[1]!.answer(page('abc', 'c1'))
  expect([shown(), state.value]).toEqual(['ac', 'ready'])
})

test('an order of its own spans all pages, and leaves equals as they came', async () => {
  const { loadMore, shown } = newList({ order: (one: Note, other: Note) => other.at! - one.at! })
  void loadMore()
  await asked[0]!.answer({
    items: [
      { id: 'b', at: 2 },
      { id: 'd', at: 1 },
    ],
    next: 'c1',
  })
  void loadMore()
  await asked[1]!.answer({
    items: [
      { id: 'c', at: 2 },
      { id: 'a', at: 3 },
    ],
  })
  expect(shown()).toBe('abcd')
})

test('a first page that is renewed leaves the pages below it; a pull begins anew', async () => {
  const { loadMore, renew, refresh, shown } = newList()
  void loadMore()
  await asked[0]!.answer(page('bcd', 'c1'))
  void loadMore()
  await asked[1]!.answer(page('efg', 'c2'))
  void renew()
  // Here "a" has come and "c" has gone.
  await asked[2]!.answer(page('abd', 'c1'))
  expect(shown()).toBe('abdefg')
  void loadMore()
  expect(asked[3]!.cursor).toBe('c2')
  await asked[3]!.answer(page('h', 'c3'))
  void refresh()
  await asked[4]!.answer(page('abd', 'c1'))
  expect(shown()).toBe('abd')
})

test('a slow renewal holds a further page up for three seconds, and is not lost', async () => {
  const known: Record<string, Answer> = { '': page('bcd', 'c1'), c1: page('efg', 'c2') }
  const { loadMore, shown, state } = newList({ recall: ({ cursor }: Asked) => known[cursor] })
  void loadMore()
  void loadMore()
  await vi.advanceTimersByTimeAsync(2999)
  expect([shown(), state.value]).toEqual(['bcd', 'loading'])
  await vi.advanceTimersByTimeAsync(1)
  expect([shown(), state.value]).toEqual(['bcdefg', 'ready'])
  await asked[0]!.answer(page('abc', 'c1'))
  expect(shown()).toBe('abcdefg')
})

const broken = () => {
  throw new Error('broken')
}
test.each([
  ['a service function that throws', { fetch: broken }, 'failed', ''],
  ['rows that cannot be ordered', { order: broken }, 'failed', ''],
  ['a broken store', { recall: broken }, 'ended', 'ab'],
  ['a stored page of another form', { recall: () => ({ items: {} }) }, 'ended', 'ab'],
])('%s ends no list', async (_, options, expected, rows) => {
  const { loadMore, shown, state } = newList(options)
  for (const turn of [0, 1]) {
    void loadMore()
    await vi.advanceTimersByTimeAsync(0)
    await asked[turn]?.answer(page('ab'))
    expect([state.value, shown()]).toEqual([expected, rows])
  }
})

test('a list without rows may come as null', async () => {
  const { loadMore, state } = newList()
  void loadMore()
  await asked[0]!.answer({ items: null, next: 'c1' })
  expect(state.value).toBe('ended')
})

test('a list that was emptied or closed asks no longer', async () => {
  const { loadMore, reset, close } = newList({
    recall: ({ cursor }: Asked) => (cursor ? undefined : page('ab', 'c1')),
  })
  void loadMore()
  await vi.advanceTimersByTimeAsync(180)
  reset()
  expect(asked[0]!.signal.aborted).toBe(true)
  void loadMore()
  void loadMore()
  close()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(asked).toHaveLength(1)
})

test('nothing is asked while there is no question', async () => {
  let question = ''
  const { loadMore, renew, refresh, refreshing } = newList({ question: () => question || undefined })
  void [loadMore(), renew(), refresh()]
  await vi.advanceTimersByTimeAsync(150)
  expect([asked.length, refreshing.value]).toEqual([0, false])
  question = 'sea'
  void loadMore()
  expect(asked).toHaveLength(1)
})

test('a first page that is at hand is not asked for', async () => {
  const { start, loadMore, shown } = newList()
  start(page('ab', 'c1'))
  void loadMore()
  expect([shown(), asked[0]!.cursor]).toEqual(['ab', 'c1'])
})

test('two lists appear together', async () => {
  const lists = [newList(), newList()]
  const prepared = Promise.all(lists.map((list) => list.prepare()))
  await asked[0]!.answer(page('ab'))
  expect([lists[0]!.shown(), lists[0]!.state.value]).toEqual(['', 'loading'])
  await asked[1]!.answer(page('cd'))
  for (const show of await prepared) show!()
  expect(lists.map(({ shown }) => shown())).toEqual(['ab', 'cd'])
})

test('a change that is not agreed to yet survives what the service says meanwhile, and is asked for once', async () => {
  const { items, loadMore, renew, change } = newList()
  void loadMore()
  await asked[0]!.answer(page('ab'))
  let agree = (_: object | undefined) => {}
  const like = () =>
    atOnce(
      'like a',
      (isOn) =>
        change((notes) => notes.map((note) => (note.id === 'a' ? { ...note, at: isOn ? 1 : 0 } : note))),
      () => new Promise<object | undefined>((resolve) => (agree = resolve)),
    )
  const liking = like()
  expect(await like()).toBeUndefined()
  void renew()
  await asked[1]!.answer(page('ab'))
  expect(items.value[0]!.at).toBe(1)
  void renew()
  agree({ likes: 7 })
  expect(await liking).toEqual({ likes: 7 })
  await asked[2]!.answer(page('ab'))
  expect(items.value[0]!.at).toBe(1)

  const refused = like()
  agree(undefined)
  expect(await refused).toBe(false)
  expect(items.value[0]!.at).toBe(0)
})
