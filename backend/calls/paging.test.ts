import { expect, it } from 'vitest'
import { page } from './paging'

it('neither repeats nor skips an entry when others come and go between two pages', () => {
  const at = (id: string, time: number) => ({ id, time })
  const byTime = ({ time }: { time: number }) => [time]
  const entries = [at('a', 5), at('b', 4), at('c', 4), at('d', 3), at('e', 1)]
  const first = page(entries, { cursor: '', limit: 2 }, byTime)
  expect(first.rows.map(({ id }) => id)).toEqual(['a', 'c'])

  const later = [at('new', 9), ...entries.filter(({ id }) => id !== 'c')]
  const second = page(later, { cursor: first.next_cursor, limit: 3 }, byTime)
  expect(second).toEqual({ rows: [at('b', 4), at('d', 3), at('e', 1)], next_cursor: '' })
})
