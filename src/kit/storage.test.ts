import { expect, test } from 'vitest'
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

test('the database holds the last of many writes', async () => {
  for (let count = 0; count <= 100; count++) storage.set('count', count)
  await storageWritten()
  const database = await new Promise<IDBDatabase>((resolve) => {
    const opening = indexedDB.open('mivra')
    opening.onsuccess = () => resolve(opening.result)
  })
  const kept = database.transaction('values').objectStore('values').get('count')
  await new Promise((resolve) => (kept.onsuccess = resolve))
  expect(kept.result).toEqual({ json: '100' })
})
