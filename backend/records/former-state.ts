import { blankSettings } from './blanks'
import { OBJECT_ORIGIN } from './objects'
import type { Settings, Stored } from './records'
import { State } from './state'

/** Reads "state.json", the one file that held everything before each record was kept by itself. */
export function readFormerState(json: string, webOrigin: string): State {
  const { settings, secrets, ordered, ...records } = JSON.parse(json.replace(OBJECT_ORIGIN, webOrigin)) as {
    [table: string]: Stored[]
  } & Record<'settings' | 'secrets' | 'ordered', object>
  const state = new State()
  state.setup.add({ ...blankSettings, ...settings, ...secrets, ...ordered, id: 'settings' } as Settings)
  for (const [name, table] of state.tables())
    for (const record of records[name] ?? []) table.add({ ...table.blank, ...record })
  return state
}
