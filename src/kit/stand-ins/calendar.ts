import type { CalendarPlugin, CalendarProvider, Row } from '@contract/shell'

/** Like a phone's calendar it outlives the app's own data. */
const STORAGE_KEY = 'mivra-calendar'
const EVENTS = 'content://com.android.calendar/events'

type Tables = Record<string, Row[]>
const firstTables: Tables = {
  'content://com.android.calendar/calendars': [{ _id: 1, account_name: '本机', visible: 1 }],
}

const readTables = () =>
  ({ ...firstTables, ...JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}') }) as Tables

function changeTable(uri: string, change: (rows: Row[]) => Row[]): void {
  const tables = readTables()
  localStorage.setItem(STORAGE_KEY, JSON.stringify({ ...tables, [uri]: change(tables[uri] ?? []) }))
}

/** A whole table, or the row with this id. */
function query(uri: string): Row[] {
  const tables = readTables()
  const [, table = '', id] = /^(.*)\/(\d+)$/.exec(uri) ?? []
  return tables[uri] ?? tables[table]?.filter(({ _id }) => String(_id) === id) ?? []
}

function insert(uri: string, row: Row): string {
  const id = Date.now()
  changeTable(uri, (rows) => [...rows, { _id: id, ...row }])
  return `${uri}/${id}`
}

function remove(uri: string, id: string): number {
  let count = 0
  changeTable(uri, (rows) => {
    const others = rows.filter(({ _id }) => String(_id) !== id)
    count = rows.length - others.length
    return others
  })
  return count
}

export const calendarProvider = (): CalendarProvider => ({
  query: (uri, answer) => answer(query(uri)),
  insert: (uri, row, answer) => answer(insert(uri, row)),
  delete: (uri, id, answer) => answer(remove(uri, id)),
})

export const calendarPlugin = (): CalendarPlugin => ({
  addEvent: (entry, answer) =>
    answer({
      success: true,
      eventId: insert(EVENTS, { ...entry })
        .split('/')
        .at(-1),
    }),
  removeEvent: ({ eventId }, answer) => answer({ success: remove(EVENTS, eventId) > 0 }),
})
