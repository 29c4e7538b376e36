import { expect, test } from 'vitest'
import { displayAddress, files } from './files'

const text = (content: string) => new Blob([content], { type: 'text/plain' })
const shown = async (address: string) => (await fetch(await displayAddress(address))).text()

/** The module as the next run of the program loads it, with nothing in memory. */
async function nextRun() {
  const address = './files.ts?next-run'
  return (await import(/* @vite-ignore */ address)) as typeof import('./files')
}

test('a file is one under all forms of its address, and there after a restart', async () => {
  const path = '_doc/letters/a b.txt'
  await files.write(path, text('hello'))
  const later = await nextRun()
  for (const address of [
    path,
    files.toAbsolute(path),
    `file://${files.toAbsolute(path)}`,
    `file://${path}`,
  ]) {
    expect(await (await later.files.read(address)).text()).toBe('hello')
    expect(await shown(address)).toBe('hello')
  }
  expect((await files.read(path)).type).toBe('text/plain')
})

test('what is replaced or removed shows no more', async () => {
  await files.write('memory://note', text('old'))
  expect(await shown('memory://note')).toBe('old')
  await files.write('memory://note', text('new'))
  expect(await shown('memory://note')).toBe('new')
  await files.remove('memory://note')
  expect(await displayAddress('memory://note')).toBe('')
  expect(await files.exists('memory://note')).toBe(false)
  await expect(files.read('memory://note')).rejects.toMatchObject({ errMsg: /^readFile:fail/ })
})

test('clearing the cache takes nothing else', async () => {
  const kept = await files.add('_doc', text('12345'))
  await files.add('_cache', text('123'))
  await files.add('_cache', text('1234'))
  expect(await files.cacheSize()).toBe(7)
  await files.clearCache()
  expect(await files.cacheSize()).toBe(0)
  expect(await files.exists(kept)).toBe(true)
})
