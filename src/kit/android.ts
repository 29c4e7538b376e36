import type { Row } from '@contract/shell'
import { whileAppHidden } from './app'
import { askPlugin } from './ask-plugin'
import { controlled, controlledAsync, KitFailure } from './controls'
import { openChooser } from './media/chooser'
import { platform } from './system'

/** Documents that the user opened in this run, by content address. */
const documents = new Map<string, File>()

function find(uri: string): File {
  const file = documents.get(uri)
  if (!file) throw new KitFailure(`contentResolver:fail nothing under "${uri}"`)
  return file
}

async function openDocuments(): Promise<string[]> {
  const chosen = await whileAppHidden(() => openChooser('', true))
  return chosen.map((file) => {
    const uri = `content://documents/${crypto.randomUUID()}/${encodeURIComponent(file.name)}`
    documents.set(uri, file)
    return uri
  })
}

function failWithoutAnswer(): never {
  throw new KitFailure('日历没有响应')
}

const isOfCalendar = (uri: string) => uri.startsWith('content://com.android.calendar/')

/** Features that only Android has. */
export const android = {
  isAvailable: controlled('android.isAvailable', () => platform() === 'android'),
  /** Any number of files of any kind, as content addresses; none after a cancel. */
  openDocuments: controlledAsync('android.openDocuments', openDocuments),
  /** A document has one row, with "_display_name" and "_size". */
  query: controlledAsync('android.query', async (uri: string, timeout?: number): Promise<Row[]> => {
    if (isOfCalendar(uri))
      return (await askPlugin('calendar-provider', 'query', [uri], timeout)) ?? failWithoutAnswer()
    const { name, size } = find(uri)
    return [{ _display_name: name, _size: size }]
  }),
  openInputStream: controlledAsync('android.openInputStream', async (uri: string) => find(uri).stream()),
  /** Adds a row to the calendar. Returns its address, which ends with its id; '' if the phone refuses it. */
  insert: controlledAsync(
    'android.insert',
    async (uri: string, row: Row) => (await askPlugin('calendar-provider', 'insert', [uri, row])) ?? '',
  ),
  /** Deletes a row of the calendar. Returns the number of deleted rows. */
  delete: controlledAsync(
    'android.delete',
    async (uri: string, id: string) =>
      (await askPlugin('calendar-provider', 'delete', [uri, id])) ?? failWithoutAnswer(),
  ),
}
