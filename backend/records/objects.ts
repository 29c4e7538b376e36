import type { Stored } from './records'

/** Ordinary objects are open to whoever has their address, those of the vault only to signed requests. */
export const SLOTS = { open: 'files', vault: 'vault' } as const

/** Where addresses of stored objects begin, on whatever port the services listened when they were written. */
export const OBJECT_ORIGIN = new RegExp(
  `http://127\\.0\\.0\\.1:\\d+(?=/(?:${Object.values(SLOTS).join('|')})/)`,
  'g',
)
const ADDRESS = new RegExp(`${OBJECT_ORIGIN.source}/([^\\s"?<>\\\\]+)`, 'g')

const known = new WeakMap<Stored, string[]>()

/** The keys of the stored objects whose addresses stand in a record, in whatever field. */
export function keysIn(record: Stored): string[] {
  const keys = known.get(record) ?? [...JSON.stringify(record).matchAll(ADDRESS)].map(([, key]) => key!)
  known.set(record, keys)
  return keys
}
