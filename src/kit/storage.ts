import { controlled, offerRaise, trace } from './controls'
import { Table } from './database'
import { logger } from './log'

/**
 * The key-value store. A mirror in memory answers at once; every change goes to IndexedDB in the same moment
 * with strict durability, because a phone ends an app without warning.
 */
const log = logger('[Storage]')

/**
 * What lies in the store, by key. Whoever owns a key declares it beside its code:
 * `declare module '@/kit/storage' { interface StoredValues { 'varnel:privacy:consent': string } }`
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface StoredValues {}
export type StorageKey = keyof StoredValues & string

/** Texts are held as they are, everything else as its JSON text, so that each reader gets a copy of his own. */
type Held = string | { json: string }

const table = new Table<Held>('mivra', 'values')
const mirror = new Map<string, Held>()
const changed = new Set<string>()
let isRead = false
let written: Promise<unknown> = Promise.resolve()

/** Fills the mirror; the app's modules run only afterwards. What could not be read is not written over either. */
export async function openStorage(): Promise<void> {
  try {
    for (const [key, held] of await table.entries()) mirror.set(key, held)
    isRead = true
    void navigator.storage?.persist?.().catch(() => false)
  } catch (error) {
    log.error('the store cannot be opened, nothing of this run will be kept:', error)
  }
}

function keep(key: string): void {
  trace('stored', key)
  if (!changed.size) written = Promise.all([written, Promise.resolve().then(writeChanges)])
  changed.add(key)
}

async function writeChanges(): Promise<void> {
  const keys = [...changed]
  changed.clear()
  if (isRead) await write(keys)
}

async function write(keys: string[]): Promise<void> {
  try {
    await table.write((rows) => {
      for (const key of keys) {
        const held = mirror.get(key)
        if (held === undefined) rows.delete(key)
        else rows.put(held, key)
      }
    })
  } catch (error) {
    // One value that finds no room must not take the others along.
    if (keys.length > 1) for (const key of keys) await write([key])
    else log.error(`not written: ${keys[0]}, its older value stays:`, error)
  }
}

/** Waits until everything written so far would survive the end of the process. */
export const storageWritten = (): Promise<unknown> => written

export const storage = {
  /** A missing key answers the empty text. */
  get: controlled('storage.get', (key) => {
    const held = mirror.get(key) ?? ''
    return typeof held === 'string' ? held : (JSON.parse(held.json) as unknown)
  }) as <K extends StorageKey>(key: K) => StoredValues[K] | '',
  set: controlled('storage.set', (key, value) => {
    mirror.set(key, typeof value === 'string' ? value : { json: JSON.stringify(value) ?? '""' })
    keep(key)
  }) as <K extends StorageKey>(key: K, value: StoredValues[K]) => void,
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
  storage.set(key as never, value as never)
})
