import { copyFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { Account, VaultItem } from './records'
import { emptyState } from './state'
import { Store } from './store'

const ORIGIN = 'http://127.0.0.1:5999'

let folder: string
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'mivra-'))))
afterEach(() => rmSync(folder, { recursive: true }))

const open = () => new Store(folder, ORIGIN, emptyState)

it('opens what earlier versions have written, with the fields that came later', async () => {
  copyFileSync(join(import.meta.dirname, 'former-state.json'), join(folder, 'state.json'))
  await open().close()
  const store = open()
  const { accounts, moments, searches, vaultItems, settings } = store.state
  expect(accounts.find(({ phone }) => phone === '13900000001')?.username).toBe('用户0001')
  expect(moments.values().map(({ title }) => title)).toEqual(['第一篇'])
  expect(searches.values().map(({ keyword }) => keyword)).toEqual(['日子', '相机'])
  expect(settings.token_secret).toMatch(/^VJ/)
  const [passport] = vaultItems.values()
  expect(passport).toMatchObject({ title: '护照', is_withheld: false })
  expect(passport!.medias[0]!.url).toMatch(`${ORIGIN}/vault/`)

  const { is_withheld: _, ...older } = passport!
  store.keep(() => vaultItems.add(older as VaultItem))
  await store.close()
  const next = open()
  expect(next.state.vaultItems.get(older.id)).toEqual(passport)
  await next.close()
})

it('undoes a change that fails in the middle', async () => {
  const store = open()
  const { accounts } = store.state
  const names = () => accounts.values().map(({ username }) => username)
  const add = (id: string) => accounts.add({ id, username: id } as Account)
  store.keep(() => ['a', 'b', 'c'].forEach(add))
  const fail = () =>
    store.keep(() => {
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
