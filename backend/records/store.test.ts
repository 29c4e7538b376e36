/*
 * Tries `Store` on real folders, since what matters is what survives on the disk. Each test gets a
 * fresh temporary folder through the shared `folder`, which `open` reads when it is called. The
 * usual path is to open, change records inside `keep`, close, and open again: the second store
 * begins with empty tables and fills them from the disk, so its state shows what was really saved.
 */
import {
  chmodSync,
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { blankMoment } from './blanks'
import { ownFolder } from './own-folder'
import type { Account, VaultItem } from './records'
import { emptyState } from './state'
import { Store, UnusableData } from './store'

const ORIGIN = 'http://127.0.0.1:5999'

let folder: string
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'mivra-'))))
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * `emptyState` is used only when the folder holds no records, no former state and no object files.
 * Another `origin` stands for a start on another port.
 */
const open = (origin = ORIGIN) => new Store(folder, origin, emptyState)

it('opens what earlier versions have written, with the fields that came later', async () => {
  copyFileSync(join(import.meta.dirname, 'former-state.json'), join(folder, 'state.json'))
  // The first start moves `state.json` into the records and then deletes it, so the second one can
  // read nothing but the records.
  await open().close()
  const store = open()
  const { accounts, moments, searches, vaultItems, settings } = store.state
  expect(accounts.find(({ phone }) => phone === '13900000001')?.username).toBe('用户0001')
  expect(moments.values().map(({ title }) => title)).toEqual(['第一篇'])
  expect(searches.values().map(({ keyword }) => keyword)).toEqual(['日子', '相机'])
  // The secret must be the one from the file. A new random one would begin with these two letters
  // only about once in 4096 times.
  expect(settings.token_secret).toMatch(/^VJ/)
  const [passport] = vaultItems.values()
  expect(passport).toMatchObject({ title: '护照', is_withheld: false })
  expect(passport!.medias[0]!.url).toMatch(`${ORIGIN}/vault/`)

  // Saves the passport again without one field, as if it were written before that field existed.
  // `add` doesn't fill the gap; `load` does, from the table's blank record, so the value returns
  // only after opening again.
  const { is_withheld: _, ...older } = passport!
  store.keep(() => vaultItems.add(older as VaultItem))
  await store.close()
  const next = open()
  expect(next.state.vaultItems.get(older.id)).toEqual(passport)
  await next.close()
})

it('moves the addresses of stored objects to its port, and nothing that somebody has typed', async () => {
  const store = open()
  const { moments, objects } = store.state
  // Both addresses have the old origin, but only the first has a record in `objects`. That record
  // decides which one moves. The title holds the same text as the first and must still stay.
  const [stored, other] = [`${ORIGIN}/files/me/a.jpg`, `${ORIGIN}/files/of-another-program.jpg`]
  store.keep(() => {
    objects.add({ id: 'files/me/a.jpg', owner: 'me', is_vault: false, mime: 'image/jpeg', size: 1 })
    const own = { id: 'moment', owner: 'me', created_at: 1, published_at: 1, moment_time: 1 }
    moments.add({ ...blankMoment, ...own, title: stored, media: { image_urls: [stored, other] } })
  })
  await store.close()
  const next = open('http://127.0.0.1:6000')
  const { title, media } = next.state.moments.get('moment')!
  expect([title, media.image_urls]).toEqual([stored, ['http://127.0.0.1:6000/files/me/a.jpg', other]])
  await next.close()
})

it.each([
  ['gone', (records: string) => rmSync(records)],
  ['empty', (records: string) => writeFileSync(records, '')],
  ['spoilt', (records: string) => writeFileSync(records, 'x')],
])('neither starts anew nor deletes a file when its records are %s', async (_, spoil) => {
  await open().close()
  const photo = join(folder, 'objects', 'photo')
  // This file is what tells lost records from a new folder: with `objects` empty, a start without
  // records would begin anew. Its name is no hash of a known object, so clearing stray files would
  // delete it.
  writeFileSync(photo, 'a photo')
  spoil(join(folder, 'records.mdb'))
  expect(() => open()).toThrow(UnusableData)
  expect(readFileSync(photo, 'utf8')).toBe('a photo')
})

it('lets nobody else on this machine read the records', async () => {
  // The temporary folder begins closed to others. Opening it up makes the modes below depend on
  // the store alone.
  chmodSync(folder, 0o755)
  await open().close()
  // The mask keeps the bits for group and others: 0o644 would leave 0o044, while 0o600 leaves 0.
  const modes = ['records.mdb', 'objects'].map((name) => statSync(join(folder, name)).mode & 0o077)
  expect(modes).toEqual([0, 0])
})

// In the first row 5380 has the latest time, yet 5180 wins. In the second 5480 wins from the
// middle, so neither the order of the list nor the highest place in it decides.
it.each([
  ['of the usual port', ['5180', '5280', '5380'], '5180'],
  ['that was changed last', ['5280', '5480', '5380'], '5480'],
])('takes over the folder %s once, and leaves the others', async (_, ports, taken) => {
  for (const port of ports) {
    mkdirSync(join(folder, port))
    writeFileSync(join(folder, port, 'photo'), port)
    // The port number serves as the file's time in seconds, so a higher port counts as changed
    // later.
    utimesSync(join(folder, port, 'photo'), Number(port), Number(port))
  }
  const own = await ownFolder(folder)
  expect(await ownFolder(folder)).toBe(own)
  expect(readFileSync(join(own, 'photo'), 'utf8')).toBe(taken)
  expect(readdirSync(folder)).toEqual([...ports.filter((port) => port !== taken).sort(), 'services'])
})

it('undoes a change that fails in the middle', async () => {
  const store = open()
  const { accounts } = store.state
  const names = () => accounts.values().map(({ username }) => username)
  const add = (id: string) => accounts.add({ id, username: id } as Account)
  store.keep(() => ['a', 'b', 'c'].forEach(add))
  const fail = () =>
    store.keep(() => {
      // The records a, b and c stand at positions 1, 2 and 3. Deleting a and adding it again after
      // d moves it to 5. Undoing puts back each first noted record and its position, which leaves
      // the map as b, c, a; only the sort by position restores a, b, c.
      accounts.change('c', { username: 'changed' })
      accounts.delete('a')
      add('d')
      add('a')
      throw new Error('no room')
    })
  expect(fail).toThrow('no room')
  expect(names()).toEqual(['a', 'b', 'c'])
  await store.close()
})
