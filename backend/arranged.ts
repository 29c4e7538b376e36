import type { Arranged } from './records'

/** Tags, folders and categories as their owner has put them. A new one comes last: its `place` is the time. */
export const inOrder = <R extends Arranged>(records: R[]): R[] =>
  [...records].sort((one, other) => one.place - other.place)

/** Puts the named records in this order; those that aren't named follow behind. */
export function arrange(records: Arranged[], ids: string[]): void {
  const named = ids.flatMap((id) => records.find((record) => record.id === id) ?? [])
  const others = inOrder(records).filter((record) => !named.includes(record))
  const all = [...new Set([...named, ...others])]
  all.forEach((record, place) => (record.place = place))
}
