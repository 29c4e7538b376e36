import type { Arranged } from './records'
import type { Table } from './table'

/** Tags, folders or categories as their owner has put them. A new one comes last: its `position` is the time. */
export const arrangedBy = <R extends Arranged>(owner: string, table: Table<R>): Readonly<R>[] =>
  table.filter((one) => one.owner === owner).sort((one, other) => one.position - other.position)

/** Puts an owner's records in the order of `ids`; those that aren't named follow behind. */
export function arrange<R extends Arranged>(owner: string, table: Table<R>, ids: string[]): void {
  const own = new Set(arrangedBy(owner, table).map(({ id }) => id))
  const named = ids.filter((id) => own.has(id))
  const order = [...new Set([...named, ...own])]
  order.forEach((id, position) => table.change(id, { position } as Partial<R>))
}
