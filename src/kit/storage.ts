import { controlled, offerRaise, trace } from './controls'
import { committed, done } from './database'
import { logger } from './log'

/**
 * The key-value store. A mirror in memory answers at once; every change goes to IndexedDB in the same moment
 * with strict durability, because a phone ends an app without warning.
 */
const DATABASE = 'mivra'
const TABLE = 'values'
const log = logger('[Storage]')

/** Texts are held as they are, everything else as its JSON text, so that each reader gets a copy of his own. */
type Held = string | { json: string }

const mirror = new Map<string, Held>()
const changed = new Set<string>()
let database: IDBDatabase | undefined
const writing = new Set<Promise<void>>()

async function connect(): Promise<IDBDatabase> {
  database?.close()
  const opening = indexedDB.open(DATABASE, 1)
  opening.onupgradeneeded = () => opening.result.createObjectStore(TABLE)
  const opened = await done(opening)
  opened.onversionchange = () => opened.close()
  return opened
}

/** Fills the mirror; the app's modules run only afterwards. Without a working database the run lives in memory. */
export async function openStorage(): Promise<void> {
  try {
    database = await connect()
    const table = database.transaction(TABLE).objectStore(TABLE)
    const [keys, values] = await Promise.all([done(table.getAllKeys()), done(table.getAll())])
    keys.forEach((key, index) => mirror.set(String(key), values[index] as Held))
    void navigator.storage?.persist?.().catch(() => false)
  } catch (error) {
    log.error('the store cannot be opened, nothing of this run will be kept:', error)
  }
}

function keep(key: string): void {
  trace('stored', key)
  if (changed.size === 0) {
    const write = Promise.resolve().then(writeChanges)
    writing.add(write)
    void write.finally(() => writing.delete(write))
  }
  changed.add(key)
}

async function writeChanges(): Promise<void> {
  const keys = [...changed]
  changed.clear()
  if (!database) return
  try {
    await write(database, keys)
  } catch {
    await writeAnew(keys)
  }
}

/** A phone may cut the connection while the app sleeps; and a value that finds no room must not take others along. */
async function writeAnew(keys: string[]): Promise<void> {
  for (const key of keys) {
    try {
      database = await connect()
      await write(database, [key])
    } catch (error) {
      log.error(`not written: ${key}, its older value stays:`, error)
    }
  }
}

async function write(to: IDBDatabase, keys: string[]): Promise<void> {
  const transaction = to.transaction(TABLE, 'readwrite', { durability: 'strict' })
  const table = transaction.objectStore(TABLE)
  for (const key of keys) {
    const held = mirror.get(key)
    if (held === undefined) table.delete(key)
    else table.put(held, key)
  }
  transaction.commit()
  await committed(transaction)
}

/** Waits until everything written so far would survive the end of the process. */
export async function storageWritten(): Promise<void> {
  while (writing.size) await Promise.all(writing)
}

export const storage = {
  /** A missing key answers the empty text. */
  get: controlled('storage.get', (key: string): unknown => {
    const held = mirror.get(key) ?? ''
    return typeof held === 'string' ? held : (JSON.parse(held.json) as unknown)
  }),
  set: controlled('storage.set', (key: string, value: unknown): void => {
    mirror.set(key, typeof value === 'string' ? value : { json: JSON.stringify(value) ?? '""' })
    keep(key)
  }),
  remove: controlled('storage.remove', (key: string): void => {
    if (mirror.delete(key)) keep(key)
  }),
  keys: controlled('storage.keys', (): string[] => [...mirror.keys()]),
  /** In kilobytes. */
  size: controlled('storage.size', (): number => {
    let characters = 0
    for (const [key, held] of mirror)
      characters += key.length + (typeof held === 'string' ? held : held.json).length
    return Math.ceil((characters * 2) / 1024)
  }),
}

offerRaise('store', (entry) => {
  const { key, value } = entry as { key: string; value: unknown }
  storage.set(key, value)
})
