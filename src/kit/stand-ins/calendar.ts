import type { Row } from '../android'

/** Android's calendars, events and reminders, as rows under "content://" addresses. */
export interface CalendarProvider {
  query(uri: string, answer: (rows: Row[]) => void): void
  /** Answers with the address of the new row, which ends with its id; with '' if the phone refuses it. */
  insert(uri: string, row: Row, answer: (uri: string) => void): void
  /** Answers with the number of deleted rows. */
  delete(uri: string, id: string, answer: (count: number) => void): void
}

export interface CalendarEntry {
  title: string
  description: string
  location: string
  /** In ms since 1970. */
  startTime: number
  endTime: number
  /** Minutes before the start. */
  alarmMinutes: number
  recurrent: number
}

interface CalendarAnswer {
  success: boolean
  eventId?: string
  error?: string
}

/** iOS's calendar. Asks the user for access by itself. */
export interface CalendarPlugin {
  addEvent(entry: CalendarEntry, answer: (answer: CalendarAnswer) => void): void
  removeEvent(entry: { eventId: string }, answer: (answer: CalendarAnswer) => void): void
}

declare module '../plugins' {
  interface Plugins {
    'calendar-provider': CalendarProvider
    'Uni-Calendar': CalendarPlugin
  }
}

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
