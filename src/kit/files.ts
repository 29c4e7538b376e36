import { controlled, controlledAsync, KitFailure } from './controls'
import { Table } from './database'

/**
 * The app's own files. A path is written "_doc/…", "_downloads/…" or "_cache/…", or absolute, with or without
 * "file://"; "memory://" and a name holds bytes too. They are kept in IndexedDB and outlive the run.
 */
const table = new Table<Blob>('mivra-files', 'files')
const ROOT = '/mivra/'
const CACHE = '_cache/'
const SAVED = '_saved/'

export interface ListedFile {
  path: string
  size: number
}

const toAbsolute = (path: string): string => ROOT + toAppPath(path)

/** The one name of a file, whichever way its address is written. */
function toAppPath(path: string): string {
  const bare = path.trim().replace(/^file:\/\//, '')
  return bare.startsWith(ROOT) ? bare.slice(ROOT.length) : bare
}

const isOwn = (address: string): boolean => /^(_|file:|memory:)/.test(address) || address.startsWith(ROOT)

const find = (path: string): Promise<Blob | undefined> => table.get(toAppPath(path))

async function read(address: string): Promise<Blob> {
  const file = isOwn(address) ? await find(address) : await fetchFile(address)
  if (!file) throw new KitFailure(`readFile:fail no such file "${toAppPath(address)}"`)
  return file
}

async function fetchFile(address: string): Promise<Blob | undefined> {
  const response = await fetch(address).catch(() => undefined)
  return response?.ok ? response.blob() : undefined
}

/** In bytes. A file on the net is asked for its size alone. */
async function sizeOf(address: string): Promise<number> {
  if (!/^https?:/.test(address)) return (await read(address)).size
  const response = await fetch(address, { method: 'HEAD' }).catch(() => undefined)
  if (!response?.ok) throw new KitFailure('getFileInfo:fail no such file')
  return Number(response.headers.get('content-length'))
}

async function write(path: string, content: Blob): Promise<void> {
  await table
    .write((rows) => rows.put(content, toAppPath(path)))
    .catch((error) => {
      throw new KitFailure(`writeFile:fail ${String(error)}`)
    })
  forget(path)
}

const EXTENSIONS: Record<string, string> = {
  'image/jpeg': 'jpg',
  'video/quicktime': 'mov',
  'text/plain': 'txt',
}

/** Keeps the bytes under a new name in the folder and tells its path. */
async function add(folder: string, content: Blob): Promise<string> {
  const ownExtension = content instanceof File ? /\.\w+$/.exec(content.name)?.[0] : undefined
  const extension = ownExtension ?? `.${EXTENSIONS[content.type] ?? content.type.split('/')[1] ?? 'bin'}`
  const path = `${folder}/${crypto.randomUUID()}${extension}`
  await write(path, content)
  return path
}

async function remove(path: string): Promise<void> {
  await table.write((rows) => rows.delete(toAppPath(path)))
  forget(path)
}

async function list(folder: string): Promise<ListedFile[]> {
  const entries = await table.entries(IDBKeyRange.bound(folder, `${folder}\uffff`))
  return entries.map(([path, { size }]) => ({ path, size }))
}

async function clearCache(): Promise<void> {
  for (const { path } of await list(CACHE)) await remove(path)
}

/** Opens the file in another tab; what the browser cannot show it saves. */
async function openDocument(path: string): Promise<void> {
  const address = await displayAddress(path)
  if (!address) throw new KitFailure('openDocument:fail no such file')
  if (!window.open(address, '_blank')) throw new KitFailure('openDocument:fail cannot open')
}

export const files = {
  toAbsolute: controlled('files.toAbsolute', toAbsolute),
  toAppPath: controlled('files.toAppPath', toAppPath),
  exists: controlledAsync('files.exists', async (path: string) => (await find(path)) !== undefined),
  info: controlledAsync('files.info', async (path: string) => ({ size: await sizeOf(path) })),
  /** The bytes of a file of ours, or of any address that can be loaded. */
  read: controlledAsync('files.read', read),
  /** All or nothing: a file is never seen half written. */
  write: controlledAsync('files.write', write),
  add: controlledAsync('files.add', add),
  remove: controlledAsync('files.remove', remove),
  /** Everything below a folder. */
  list: controlledAsync('files.list', list),
  savedFiles: controlledAsync('files.savedFiles', () => list(SAVED)),
  removeSavedFile: controlledAsync('files.removeSavedFile', remove),
  /** In bytes. */
  cacheSize: controlledAsync('files.cacheSize', async () =>
    (await list(CACHE)).reduce((sum, { size }) => sum + size, 0),
  ),
  clearCache: controlledAsync('files.clearCache', clearCache),
  openDocument: controlledAsync('files.openDocument', openDocument),
}

const shown = new Map<string, string>()

function forget(path: string): void {
  const address = shown.get(toAppPath(path))
  if (address) URL.revokeObjectURL(address)
  shown.delete(toAppPath(path))
}

/** What a picture or a video can load for any form of address; empty for what cannot be drawn. */
export async function displayAddress(address: string): Promise<string> {
  if (/^(content|native-upload):/.test(address)) return ''
  if (!isOwn(address)) return address
  const path = toAppPath(address)
  const file = shown.has(path) ? undefined : await find(path)
  if (file && !shown.has(path)) shown.set(path, URL.createObjectURL(file))
  return shown.get(path) ?? ''
}
