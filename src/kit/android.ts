import { whileAway } from './app'
import { controlled, controlledAsync, KitFailure } from './controls'
import { openChooser } from './media/chooser'
import { platform } from './system'

/** One row of a content provider, by the names of its columns. */
export type Row = Record<string, string | number>

/** What the person has opened in this run, by content address. */
const documents = new Map<string, File>()

function find(uri: string): File {
  const file = documents.get(uri)
  if (!file) throw new KitFailure(`contentResolver:fail nothing under "${uri}"`)
  return file
}

async function openDocuments(): Promise<string[]> {
  const chosen = await whileAway(() => openChooser('', true))
  return chosen.map((file) => {
    const uri = `content://documents/${crypto.randomUUID()}/${encodeURIComponent(file.name)}`
    documents.set(uri, file)
    return uri
  })
}

const missing = <A extends unknown[], R>(operation: string) =>
  controlledAsync(`android.${operation}`, async (..._: A): Promise<R> => {
    throw new KitFailure(`${operation}:fail not supported`)
  })

/** What only Android has, by its own names. Still to come: the calendar's rows, the installing of packages. */
export const android = {
  isAvailable: controlled('android.isAvailable', () => platform() === 'android'),
  /** Any number of files of any kind, as content addresses; none when the person cancels. */
  openDocuments: controlledAsync('android.openDocuments', openDocuments),
  /** A document has one row, with "_display_name" and "_size". */
  query: controlledAsync('android.query', async (uri: string): Promise<Row[]> => {
    const { name, size } = find(uri)
    return [{ _display_name: name, _size: size }]
  }),
  openInputStream: controlledAsync('android.openInputStream', async (uri: string) => find(uri).stream()),
  /** Answers the address of the new row, its id last. */
  insert: missing<[uri: string, row: Row], string>('insert'),
  /** Answers how many rows went. */
  delete: missing<[uri: string, id: string], number>('delete'),
  canInstallPackages: missing<[], boolean>('canInstallPackages'),
  installPackage: missing<[path: string], void>('installPackage'),
}
