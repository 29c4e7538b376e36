import { blankSettings } from './blanks'
import { followPort } from './objects'
import type { Settings, Stored } from './records'
import { State } from './state'

/** Gives a record of an earlier version the names that its fields have now. */
export function renamed(record: Stored): Stored {
  if (!('place' in record)) return record
  const { place: position, ...others } = record
  return { position, ...others } as Stored
}

/** Reads "state.json", the one file that held everything before each record was kept by itself. */
export function readFormerState(json: string, webOrigin: string): State {
  type Former = { [table: string]: Stored[] } & Record<'settings' | 'secrets' | 'ordered', object>
  const keys = new Set((JSON.parse(json) as Former).objects!.map(({ id }) => id))
  const follow = followPort(webOrigin, (key) => keys.has(key))
  const { settings, secrets, ordered, ...records } = JSON.parse(json, follow) as Former
  const state = new State()
  state.setup.add({ ...blankSettings, ...settings, ...secrets, ...ordered, id: 'settings' } as Settings)
  for (const [name, table] of state.tables())
    for (const record of records[name] ?? []) table.add({ ...table.blank, ...renamed(record) })
  return state
}
