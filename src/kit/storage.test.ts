import { expect, test, vi } from 'vitest'
import { Table } from './database'
import { displayAddress, files } from './files'
import { storage, storageWritten } from './storage'

declare module './storage' {
  interface StoredValues {
    [name: `test:${string}`]: unknown
  }
}

test('values keep their type and are returned as copies', () => {
  const list = [{ b: 1, a: [true, null] }]
  for (const value of ['text', '', 0, false, list]) {
    storage.set('test:value', value)
    expect(storage.get('test:value')).toEqual(value)
  }
  ;(storage.get('test:value') as typeof list)[0]!.b = 2
  list[0]!.b = 3
  expect(storage.get('test:value')).toEqual([{ b: 1, a: [true, null] }])
  storage.remove('test:value')
  expect(storage.get('test:value')).toBe('')
})

let runs = 0

/** Loads the module again, as after a restart, with empty memory. */
async function nextRun() {
  const address = `./storage.ts?run-${++runs}`
  const { openStorage, storage } = (await import(/* @vite-ignore */ address)) as typeof import('./storage')
  await openStorage()
  return storage
}

test('after a restart the last of many writes is there, and so are 50 MB', async () => {
  for (let count = 0; count <= 100; count++) storage.set('test:count', count)
  storage.set('test:feed', '记'.repeat(25_000_000))
  await storageWritten()
  const found = await nextRun()
  expect(found.get('test:count')).toBe(100)
  expect(found.get('test:feed')).toHaveLength(25_000_000)
  storage.remove('test:feed')
})

test('a value that is too large loses neither other values nor its own old one', async () => {
  storage.set('test:video', 'short')
  await storageWritten()
  const { put } = IDBObjectStore.prototype
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    if (value === 'long') this.transaction.abort()
    return put.call(this, value, key)
  })
  storage.set('test:note', 'kept')
  storage.set('test:video', 'long')
  await storageWritten()
  const found = await nextRun()
  expect([found.get('test:note'), found.get('test:video')]).toEqual(['kept', 'short'])
})

test('when an iPhone has ended the process that stores the data, the app still reads and writes', async () => {
  const lose = () => {
    throw new DOMException('Connection to Indexed Database server lost', 'UnknownError')
  }
  const table = new Table<string>('test', 'notes')
  await table.get('any')
  const photo = await files.add('_doc', new Blob(['photo']))
  const address = await displayAddress(photo)
  // Only for this document: others have prototypes of their own.
  const losses = [
    vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(lose),
    vi.spyOn(IDBFactory.prototype, 'open').mockImplementation(lose),
  ]
  await table.write((rows) => rows.put('written', 'after'))
  expect(await table.get('after')).toBe('written')
  // The old one leads nowhere.
  expect(await displayAddress(photo)).not.toBe(address)
  for (const loss of losses) loss.mockRestore()
})
