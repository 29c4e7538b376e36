import { expect, test, vi } from 'vitest'
import { displayAddress, files } from './files'

const text = (content: string) => new Blob([content], { type: 'text/plain' })
const textAt = async (address: string) => (await fetch(await displayAddress(address))).text()

/** Loads the module again, as after a restart, with empty memory. */
async function nextRun() {
  const address = './files.ts?next-run'
  return (await import(/* @vite-ignore */ address)) as typeof import('./files')
}

test('all forms of an address lead to the same file, also after a restart', async () => {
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
    expect(await textAt(address)).toBe('hello')
  }
  expect((await files.read(path)).type).toBe('text/plain')
})

test('a replaced or removed file is no longer shown', async () => {
  await files.write('memory://note', text('old'))
  expect(await textAt('memory://note')).toBe('old')
  await files.write('memory://note', text('new'))
  expect(await textAt('memory://note')).toBe('new')
  await files.remove('memory://note')
  expect(await displayAddress('memory://note')).toBe('')
  expect(await files.exists('memory://note')).toBe(false)
  await expect(files.read('memory://note')).rejects.toMatchObject({ errMsg: /^readFile:fail/ })
})

test('clearing the cache keeps all other files', async () => {
  const kept = await files.add('_doc', text('12345'))
  await files.add('_cache', text('123'))
  await files.add('_cache', text('1234'))
  expect(await files.cacheSize()).toBe(7)
  await files.clearCache()
  expect(await files.cacheSize()).toBe(0)
  expect(await files.exists(kept)).toBe(true)
})

test('a web page among the files does not open with the rights of the app', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(window)
  await files.write('_doc/a.pdf', new Blob(['<script></script>'], { type: 'text/html' }))
  await files.openDocument('_doc/a.pdf')
  const { type } = await (await fetch(String(open.mock.lastCall![0]))).blob()
  expect(type).toBe('application/octet-stream')
})

test("a file of the phone is loaded where its shell serves it, the app's own never", async () => {
  await files.write('_doc/own.txt', text('own'))
  const served = URL.createObjectURL(text('of the phone'))
  window.mivraShell = { plugins: {}, addressOf: (path) => (path === 'file:///storage/1.txt' ? served : '') }
  expect(await textAt('file:///storage/1.txt')).toBe('of the phone')
  expect(await (await files.read('file:///storage/1.txt')).text()).toBe('of the phone')
  expect(await displayAddress('file:///storage/2.txt')).toBe('')
  await expect(files.read('file:///storage/2.txt')).rejects.toMatchObject({ errMsg: /^readFile:fail/ })
  window.mivraShell.addressOf = () => served
  expect(await textAt('_doc/own.txt')).toBe('own')
})
