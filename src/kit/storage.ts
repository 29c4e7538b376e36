import { controlled, registerTestEvent, trace } from './controls'
import { Table } from './database'
import { logger } from './log'

/**
 * The key-value storage. Reads come from a copy in memory. Every change is written to IndexedDB at once with strict
 * durability, because a phone can end an app without warning.
 */
const log = logger('[Storage]')

/**
 * The stored values by key. Declare a key beside the code that uses it:
 * `declare module '@/kit/storage' { interface StoredValues { 'varnel:privacy:consent': string } }`
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface StoredValues {}
export type StorageKey = keyof StoredValues & string

/** Texts are stored unchanged, everything else as JSON, so that each reader gets a copy. */
type StoredText = string | { json: string }

const table = new Table<StoredText>('mivra', 'values')
const memory = new Map<string, StoredText>()
const changedKeys = new Set<string>()
let isRead = false
let allWritten: Promise<unknown> = Promise.resolve()

/**
 * Reads all values into memory; must finish before the app's modules load. If reading fails, this run writes nothing,
 * so stored data survives.
 */
export async function openStorage(): Promise<void> {
  try {
    for (const [key, stored] of await table.entries()) memory.set(key, stored)
    isRead = true
    void navigator.storage?.persist?.().catch(() => false)
  } catch (error) {
    log.error('the storage cannot be opened, so this run stores nothing:', error)
  }
}

function scheduleWrite(key: string): void {
  trace('stored', key)
  if (!changedKeys.size) allWritten = Promise.all([allWritten, Promise.resolve().then(writeChanges)])
  changedKeys.add(key)
}

async function writeChanges(): Promise<void> {
  const keys = [...changedKeys]
  changedKeys.clear()
  if (isRead) await write(keys)
}

async function write(keys: string[]): Promise<void> {
  try {
    await table.write((rows) => {
      for (const key of keys) {
        const stored = memory.get(key)
        if (stored === undefined) rows.delete(key)
        else rows.put(stored, key)
      }
    })
  } catch (error) {
    // If one value is too large, the others must still be written.
    if (keys.length > 1) for (const key of keys) await write([key])
    else log.error(`not written: ${keys[0]}, the old value remains:`, error)
  }
}

/** Resolves when everything set so far survives the end of the process. */
export const storageWritten = (): Promise<unknown> => allWritten

export const storage = {
  /** Returns '' for a missing key. */
  get: controlled('storage.get', (key) => {
    const stored = memory.get(key) ?? ''
    return typeof stored === 'string' ? stored : (JSON.parse(stored.json) as unknown)
  }) as <K extends StorageKey>(key: K) => StoredValues[K] | '',
  set: controlled('storage.set', (key, value) => {
    memory.set(key, typeof value === 'string' ? value : { json: JSON.stringify(value) ?? '""' })
    scheduleWrite(key)
  }) as <K extends StorageKey>(key: K, value: StoredValues[K]) => void,
  remove: controlled('storage.remove', (key: string): void => {
    if (memory.delete(key)) scheduleWrite(key)
  }),
  keys: controlled('storage.keys', (): string[] => [...memory.keys()]),
  /** In kilobytes. */
  size: controlled('storage.size', (): number => {
    let characters = 0
    for (const [key, stored] of memory)
      characters += key.length + (typeof stored === 'string' ? stored : stored.json).length
    return Math.ceil((characters * 2) / 1024)
  }),
}

registerTestEvent('store', (entry) => {
  const { key, value } = entry as { key: string; value: unknown }
  storage.set(key as never, value as never)
})
