import '@/kit/stand-ins'
import { UPDATE_METHOD, UPDATE_TYPE } from '@contract/device'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { controls } from '@/kit/controls'
import { toBase64 } from '@/kit/crypto'
import { files } from '@/kit/files'
import { storage } from '@/kit/storage'
import { runPages, service, toasts } from '@/testing/pages'
import type { UpdateInfo } from '@/utils/app-update'
import { packagePath } from '@/utils/app-update/package'
import { ignoreVersion, pendingUpdate, setPendingUpdate } from '@/utils/app-update/records'
import { useAppUpdate } from './useAppUpdate'

const content = new Blob(['new pages and scripts'])
const algorithm = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' }
let signature = ''
const offer = {
  version: '9.0.0',
  has_update: true,
  url: 'https://mivra.invalid/9',
  update_method: UPDATE_METHOD.WGT,
}

async function makeSignature() {
  const { publicKey, privateKey } = await crypto.subtle.generateKey(algorithm, true, ['sign', 'verify'])
  const key = toBase64(new Uint8Array(await crypto.subtle.exportKey('spki', publicKey)))
  const signed = await crypto.subtle.sign(algorithm, privateKey, await content.arrayBuffer())
  return { key, signature: toBase64(new Uint8Array(signed)) }
}

beforeAll(async () => {
  await runPages({}, ['pages/home/index'])
  const own = await makeSignature()
  signature = own.signature
  window.mivraSettings = { UPDATE_KEY: own.key, WEB_HOST: 'http://here' }
})
beforeEach(() => {
  controls.reset()
  controls.forget()
  controls.set('http.download', { answer: content })
  for (const key of storage.keys()) storage.remove(key as never)
})

/** An engine of its own, as each popup has. */
const start = () => effectScope().run(useAppUpdate)!

test('a refused version is offered again after a day, or when the user asks, and an older one never', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const HOUR = 60 * 60 * 1000
  const refusedAt = Date.now()
  const cases = [
    { hours: 23, isOffered: false },
    { hours: 23, isAsked: true, isOffered: true },
    { hours: 23, update_type: UPDATE_TYPE.FORCE, isOffered: true },
    { hours: 25, isOffered: true },
    { hours: 25, version: '1.0.0', isAsked: true, isOffered: false },
  ]
  ignoreVersion('9.0.0')
  for (const { hours, isAsked = false, isOffered, ...changes } of cases) {
    vi.setSystemTime(refusedAt + hours * HOUR)
    service.answers = { update: { ...offer, ...changes } }
    const found = await start().checkUpdate(isAsked)
    expect(typeof found === 'object', JSON.stringify({ hours, isAsked, ...changes })).toBe(isOffered)
  }
  vi.useRealTimers()
})

test('only a package that the makers have signed is stored', async () => {
  const foreign = await makeSignature()
  const cases: [changes: object, isStored: boolean][] = [
    [{ signature }, true],
    [{ signature: foreign.signature }, false],
    [{ signature: 'no Base64!' }, false],
    [{}, false],
    [{ signature, url: 'http://mivra.invalid/9' }, false],
    [{ signature, url: 'http://here/9' }, true],
  ]
  for (const [changes, isStored] of cases) {
    service.answers = { update: { ...offer, ...changes } }
    const { checkUpdate, downloadUpdate } = start()
    const update = await checkUpdate(true)
    if (typeof update !== 'object') throw new Error('no update')
    await files.remove(packagePath(update))
    const path = await downloadUpdate(update)
    expect([path !== undefined, await files.exists(packagePath(update))], JSON.stringify(changes)).toEqual([
      isStored,
      isStored,
    ])
  }
  expect(new Set(toasts())).toEqual(new Set(['更新安装失败']))
})

test('a silent update that cannot be installed is tried three times and then dropped, without a word', async () => {
  service.answers = { update: { ...offer, signature, update_type: UPDATE_TYPE.SILENT } }
  controls.set('app-installer.installResources', { fails: 'no space' })
  const { checkUpdate, checkPendingUpdate, hasPendingUpdate } = start()
  await checkUpdate(false)
  const packages = () => files.list('_doc/update/')
  await expect.poll(() => storage.get('varnel:update:pending')).toMatchObject({ retryCount: 1 })
  await checkPendingUpdate()
  expect(await packages()).toHaveLength(1)
  await checkPendingUpdate()
  expect([storage.get('varnel:update:pending'), await packages(), toasts()]).toEqual(['', [], []])

  controls.reset('app-installer.installResources')
  await start().checkUpdate(false)
  await expect.poll(() => hasPendingUpdate.value).toBe(true)
  expect(toasts()).toEqual(['更新成功，请重启App'])
})

test('a version names a file, never a folder', () => {
  const update = { version: '../../user', type: 'wgt' } as UpdateInfo
  expect(packagePath(update)).toBe('_doc/update/.._.._user.wgt')
})

test('a waiting package that is older than the app is deleted, not installed', async () => {
  const filePath = '_doc/update/1.0.0.wgt'
  await files.write(filePath, content)
  setPendingUpdate({ version: '1.0.0', filePath, retryCount: 0 })
  await start().checkPendingUpdate()
  expect([pendingUpdate(), await files.exists(filePath), toasts()]).toEqual([undefined, false, []])
})
