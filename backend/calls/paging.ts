import { badForm } from './refusal'

type Rank = (number | string)[]

const isBehind = (rank: Rank, other: Rank): boolean => {
  for (let position = 0; position < rank.length; position++)
    if (rank[position] !== other[position]) return rank[position]! < other[position]!
  return false
}

const readCursor = (cursor: string): Rank => {
  try {
    const rank: unknown = JSON.parse(Buffer.from(cursor, 'base64url').toString())
    if (Array.isArray(rank)) return rank as Rank
  } catch {
    // falls through to the refusal
  }
  throw badForm()
}

/**
 * One page of a list, highest rank first: `rankOf` gives what it is sorted by, such as `(moment) => [moment.moment_time]`
 * for newest first. The cursor names the last entry, so that entries which come or go meanwhile neither repeat
 * nor skip others.
 */
export function page<T extends { id: string }>(
  entries: T[],
  { cursor, limit }: { cursor: string; limit: number },
  rankOf: (entry: T) => Rank,
): { rows: T[]; next_cursor: string } {
  const last = cursor ? readCursor(cursor) : undefined
  const ranked = entries
    .map((entry) => ({ entry, rank: [...rankOf(entry), entry.id] }))
    .filter(({ rank }) => !last || isBehind(rank, last))
    .sort((one, other) => (isBehind(one.rank, other.rank) ? 1 : -1))
  const rows = ranked.slice(0, limit)
  const hasMore = ranked.length > limit
  return {
    rows: rows.map(({ entry }) => entry),
    next_cursor: hasMore ? Buffer.from(JSON.stringify(rows.at(-1)!.rank)).toString('base64url') : '',
  }
}
