import { expect, test, vi } from 'vitest'
import { done } from './database'
import { storage, storageWritten } from './storage'

test('values keep their type and come back as copies', () => {
  const list = [{ b: 1, a: [true, null] }]
  for (const value of ['text', '', 0, false, list]) {
    storage.set('value', value)
    expect(storage.get('value')).toEqual(value)
  }
  ;(storage.get('value') as typeof list)[0]!.b = 2
  list[0]!.b = 3
  expect(storage.get('value')).toEqual([{ b: 1, a: [true, null] }])
  storage.remove('value')
  expect(storage.get('value')).toBe('')
})

async function kept(key: string): Promise<unknown> {
  const database = await done(indexedDB.open('mivra'))
  return done(database.transaction('values').objectStore('values').get(key))
}

test('the database holds the last of many writes', async () => {
  for (let count = 0; count <= 100; count++) storage.set('count', count)
  await storageWritten()
  expect(await kept('count')).toEqual({ json: '100' })
})

test('a value that finds no room takes no other along', async () => {
  const { put } = IDBObjectStore.prototype
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    if (key === 'film') this.transaction.abort()
    return put.call(this, value, key)
  })
  storage.set('note', 'short')
  storage.set('film', 'long')
  await storageWritten()
  expect([await kept('note'), await kept('film')]).toEqual(['short', undefined])
})
