import { controlled, controlledAsync, KitFailure } from './controls'
import { STORAGE_LOSS, Table } from './database'
import { runAndLog } from './errors'

/**
 * The app's own files, stored in IndexedDB. A path is written "_doc/…", "_downloads/…" or "_cache/…", or absolute,
 * with or without "file://". "memory://" with a name is a file too.
 */
const table = new Table<Blob>('mivra-files', 'files')
const ROOT = '/mivra/'
const CACHE = '_cache/'
const SAVED = '_saved/'

interface ListedFile {
  path: string
  size: number
}

const toAbsolute = (path: string): string => ROOT + toAppPath(path)

/** Turns any form of a path into the stored one. */
function toAppPath(path: string): string {
  const bare = path.trim().replace(/^file:\/\//, '')
  return bare.startsWith(ROOT) ? bare.slice(ROOT.length) : bare
}

const isAppFile = (address: string): boolean => /^(_|file:|memory:)/.test(address) || address.startsWith(ROOT)

const find = (path: string): Promise<Blob | undefined> => table.get(toAppPath(path))

/** Where the phone's shell serves a file that isn't one of the app's own; '' if it doesn't. */
const shellAddress = (path: string): string => runAndLog(() => window.mivraShell?.addressOf?.(path)) ?? ''

async function read(address: string): Promise<Blob> {
  const file = isAppFile(address)
    ? ((await find(address)) ?? (await fetchFile(shellAddress(address))))
    : await fetchFile(address)
  if (!file) throw new KitFailure(`readFile:fail no such file "${toAppPath(address)}"`)
  return file
}

async function fetchFile(address: string): Promise<Blob | undefined> {
  const response = address ? await fetch(address).catch(() => undefined) : undefined
  return response?.ok ? response.blob() : undefined
}

async function write(path: string, content: Blob): Promise<void> {
  await table
    .write((rows) => rows.put(content, toAppPath(path)))
    .catch((error) => {
      throw new KitFailure(`writeFile:fail ${String(error)}`)
    })
  releaseObjectUrl(path)
}

const EXTENSIONS: Record<string, string> = {
  'image/jpeg': 'jpg',
  'video/quicktime': 'mov',
  'text/plain': 'txt',
}

/** Writes the bytes to a new file in the folder and returns its path. */
async function add(folder: string, content: Blob): Promise<string> {
  const ownExtension = content instanceof File ? /\.\w+$/.exec(content.name)?.[0] : undefined
  const extension = ownExtension ?? `.${EXTENSIONS[content.type] ?? content.type.split('/')[1] ?? 'bin'}`
  const path = `${folder}/${crypto.randomUUID()}${extension}`
  await write(path, content)
  return path
}

async function remove(path: string): Promise<void> {
  await table.write((rows) => rows.delete(toAppPath(path)))
  releaseObjectUrl(path)
}

async function list(folder: string): Promise<ListedFile[]> {
  const entries = await table.entries(IDBKeyRange.bound(folder, `${folder}\uffff`))
  return entries.map(([path, { size }]) => ({ path, size }))
}

async function clearCache(): Promise<void> {
  for (const { path } of await list(CACHE)) await remove(path)
}

/** Opens a PDF file in another tab. All others are downloaded: a web page would run there with the app's rights. */
async function openDocument(path: string): Promise<void> {
  const file = await read(path)
  const type = file.type === 'application/pdf' ? file.type : 'application/octet-stream'
  const address = URL.createObjectURL(new Blob([file], { type }))
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
  if (!window.open(address, '_blank')) throw new KitFailure('openDocument:fail cannot open')
}

/** Saves a copy for the user. In a browser it is downloaded. */
async function saveForUser(path: string, name = path.split('/').at(-1)!): Promise<void> {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(await read(path))
  link.download = name
  link.click()
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
}

export const files = {
  toAbsolute: controlled('files.toAbsolute', toAbsolute),
  toAppPath: controlled('files.toAppPath', toAppPath),
  exists: controlledAsync('files.exists', async (path: string) => (await find(path)) !== undefined),
  /** For a plugin of the phone's shell, which can't open the app's own files: it loads them from an address. */
  forShell: controlledAsync('files.forShell', async (path: string) =>
    (await find(path)) ? displayAddress(path) : path,
  ),
  /** The bytes of one of the app's files, or of any address that can be loaded. */
  read: controlledAsync('files.read', read),
  /** Writes all or nothing: a file is never half written. */
  write: controlledAsync('files.write', write),
  add: controlledAsync('files.add', add),
  remove: controlledAsync('files.remove', remove),
  /** All files in a folder and below it. */
  list: controlledAsync('files.list', list),
  savedFiles: controlledAsync('files.savedFiles', () => list(SAVED)),
  removeSavedFile: controlledAsync('files.removeSavedFile', remove),
  /** In bytes. */
  cacheSize: controlledAsync('files.cacheSize', async () =>
    (await list(CACHE)).reduce((sum, { size }) => sum + size, 0),
  ),
  clearCache: controlledAsync('files.clearCache', clearCache),
  openDocument: controlledAsync('files.openDocument', openDocument),
  saveForUser: controlledAsync('files.saveForUser', saveForUser),
}

const objectUrls = new Map<string, string>()
addEventListener(STORAGE_LOSS, () => objectUrls.clear())

function releaseObjectUrl(path: string): void {
  const address = objectUrls.get(toAppPath(path))
  if (address) URL.revokeObjectURL(address)
  objectUrls.delete(toAppPath(path))
}

/** Turns any form of an address into one that an image or video element can load; '' if there is none. */
export async function displayAddress(address: string): Promise<string> {
  if (/^(content|native-upload):/.test(address)) return ''
  if (!isAppFile(address)) return address
  const path = toAppPath(address)
  const file = objectUrls.has(path) ? undefined : await find(path)
  if (file && !objectUrls.has(path)) objectUrls.set(path, URL.createObjectURL(file))
  return objectUrls.get(path) ?? shellAddress(address)
}
