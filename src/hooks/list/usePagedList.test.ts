import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { type ListPage, usePagedList } from './usePagedList'

interface Note {
  id?: string
  at?: number
}
type Answer = ListPage<Note> | undefined

/** A service whose answers come when the test says so. */
let asked: { cursor: string; question: string; answer: (page?: Answer) => Promise<void> }[] = []
const fetch = ({ cursor, question }: { cursor: string; question: string }) =>
  new Promise<Answer>((resolve) =>
    asked.push({
      cursor,
      question,
      answer: async (page) => {
        resolve(page)
        await vi.advanceTimersByTimeAsync(0)
      },
    }),
  )
const page = (ids: string, next?: string): ListPage<Note> => ({ items: [...ids].map((id) => ({ id })), next })
const newList = (options = {}) => {
  const list = effectScope().run(() => usePagedList<Note, string>({ fetch, ...options }))!
  return { ...list, shown: () => list.items.value.map(({ id }) => id).join('') }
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
