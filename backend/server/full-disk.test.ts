import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { RootDatabaseOptionsWithPath } from 'lmdb'
import { expect, it, vi } from 'vitest'
import { quickLoginToken } from '../../contract/quick-login'
import { draft, startTestServices } from '../test-services'

const disk = vi.hoisted(() => ({ isFull: false }))
vi.mock('lmdb', async (load) => {
  const lmdb = await load<typeof import('lmdb')>()
  const open = (options: RootDatabaseOptionsWithPath) => {
    const records = lmdb.open(options)
    const save = records.transactionSync.bind(records)
    records.transactionSync = (change) => {
      if (disk.isFull) throw new Error('No space left on device')
      return save(change)
    }
    return records
  }
  return { ...lmdb, open }
})

it('fails what must be kept, lets people read on, and takes back nothing that was answered', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'mivra-'))
  let services = await startTestServices({ dataFolder })
  let app = services.app()
  const first = await app.ask('mobile/quick_login', { token: quickLoginToken('13800000001') })

  disk.isFull = true
  const second = await app.ask('token/refresh', { refresh_token: first.refresh_token! })
  app.headers.authorization = `Bearer ${second.access_token}`
  const tryVault = () => app.call('safe_box/open', { password: '000000' })
  await tryVault()
  await tryVault()
  const { moments } = await app.ask('moments', {})
  expect(await app.call('moment/save', draft())).toMatchObject({ code: 500 })
  expect((await app.ask('moments', {})).moments).toEqual(moments)
  expect(await tryVault()).toMatchObject({ data: { is_lock: true } })

  disk.isFull = false
  const { id = '' } = await app.ask('moment/save', draft())
  await services.close()
  services = await startTestServices({ dataFolder })
  app = services.app()
  const third = await app.ask('token/refresh', { refresh_token: second.refresh_token! })
  app.headers.authorization = `Bearer ${third.access_token}`
  expect((await app.ask('moment', { id })).moment?.id).toBe(id)
  expect(await app.ask('safe_box/status', {})).toMatchObject({ is_lock: true })
  await services.close()
  rmSync(dataFolder, { recursive: true })
})
