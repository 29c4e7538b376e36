import type { Arranged } from './records'
import type { Table } from './table'

/** Tags, folders and categories as their owner has put them. A new one comes last: its `place` is the time. */
export const inOrder = <R extends Arranged>(records: Readonly<R>[]): Readonly<R>[] =>
  [...records].sort((one, other) => one.place - other.place)

/** Puts an owner's records in the order of `ids`; those that aren't named follow behind. */
export function arrange<R extends Arranged>(table: Table<R>, records: Readonly<R>[], ids: string[]): void {
  const own = new Set(inOrder(records).map(({ id }) => id))
  const named = ids.filter((id) => own.has(id))
  const order = [...new Set([...named, ...own])]
  order.forEach((id, place) => table.change(id, { place } as Partial<R>))
}
