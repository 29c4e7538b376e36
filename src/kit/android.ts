import { whileAppHidden } from './app'
import { controlled, controlledAsync, KitFailure } from './controls'
import { openChooser } from './media/chooser'
import { platform } from './system'

/** One row of a content provider, by the names of its columns. */
export type Row = Record<string, string | number>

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

const notSupported = <A extends unknown[], R>(operation: string) =>
  controlledAsync(`android.${operation}`, async (..._: A): Promise<R> => {
    throw new KitFailure(`${operation}:fail not supported`)
  })

/** Features that only Android has. Not supported yet: the calendar's rows. */
export const android = {
  isAvailable: controlled('android.isAvailable', () => platform() === 'android'),
  /** Any number of files of any kind, as content addresses; none after a cancel. */
  openDocuments: controlledAsync('android.openDocuments', openDocuments),
  /** A document has one row, with "_display_name" and "_size". */
  query: controlledAsync('android.query', async (uri: string): Promise<Row[]> => {
    const { name, size } = find(uri)
    return [{ _display_name: name, _size: size }]
  }),
  openInputStream: controlledAsync('android.openInputStream', async (uri: string) => find(uri).stream()),
  /** Returns the address of the new row, which ends with its id. */
  insert: notSupported<[uri: string, row: Row], string>('insert'),
  /** Returns the number of deleted rows. */
  delete: notSupported<[uri: string, id: string], number>('delete'),
}
