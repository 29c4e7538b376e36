import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { pause } from '@/kit/pause'
import { createStores } from '@/store'
import { service, startService } from '@/testing/pages'
import { useSafeVaultStore } from './safe-vault'
import { useTosCredentialStore } from './tos-credential'
import { useUserStore } from './user'

const MINUTE = 60_000
const NOW = Date.parse('2031-05-01T08:00:00Z')
const FIELDS = ['endpoint', 'region', 'access_key', 'secret_key', 'security_token', 'bucket']
const answer = { ...Object.fromEntries(FIELDS.map((field) => [field, field])) }

let credentials: ReturnType<typeof useTosCredentialStore>
beforeEach(() => {
  vi.useFakeTimers({ now: NOW, shouldAdvanceTime: true })
  createApp({}).use(createStores())
  startService()
  service.calls = []
  service.answers = { tmp_key: answer }
  credentials = useTosCredentialStore()
})
afterEach(() => vi.useRealTimers())

test.each([
  ['an hour is used until five minutes before its end', String(NOW / 1000 + 3600), 55],
  ['ten minutes are used for three quarters', new Date(NOW + 10 * MINUTE).toISOString(), 7.5],
  ['without an end it counts as 15 minutes', undefined, 11.25],
])('%s', async (_, expire_time, minutes) => {
  service.answers.tmp_key = { ...answer, expire_time }
  await credentials.getCredential()
  await Promise.all([credentials.getCredential(), credentials.ensureCredentialReadyForUpload()])
  vi.advanceTimersByTime(minutes * MINUTE - 1000)
  await credentials.getCredential()
  expect(service.calls).toHaveLength(1)

  vi.advanceTimersByTime(2000)
  await Promise.all([credentials.getCredential(), credentials.getCredential()])
  expect(service.calls).toHaveLength(2)
})

test.each([
  ['lacks a field', { ...answer, security_token: ' ' }],
  ['has almost expired', { ...answer, expire_time: String(NOW + 10_000) }],
])('a credential that %s is refused after a second try', async (_, tmp_key) => {
  service.answers = { tmp_key }
  await expect(credentials.getCredential()).rejects.toThrow('TOS 临时凭证刷新超过 2 次')
  expect(service.calls).toHaveLength(2)
})

test('credentials end with the session, also one that arrives after it', async () => {
  await credentials.getCredential(true)
  const late = credentials.getCredential(false)
  useUserStore().logout()
  await expect(late).rejects.toThrow()
  service.answers.tmp_key = { ...answer, access_key: 'next user' }
  for (const isKms of [true, false])
    expect(await credentials.getCredential(isKms)).toMatchObject({ accessKey: 'next user' })
})

test('the vault’s credential is fetched ahead when the vault opens: before, it could read no file', async () => {
  useUserStore().setToken('token')
  await credentials.warmupCredentials()
  expect(service.requests.tmp_key).toEqual({ is_kms: false })
  useSafeVaultStore().setSafeBoxToken('vault')
  await credentials.warmupCredentials()
  useSafeVaultStore().clearSafeBoxToken()
  expect(service.requests.tmp_key).toEqual({ is_kms: true })
})

test('a tap waits only a moment for a slow service; the next one finds the credential', async () => {
  service.answers.tmp_key = pause(2000).then(() => answer)
  await expect(credentials.ensureCredentialReadyForUpload()).rejects.toThrow('上传凭证准备中，请稍后重试')
  await vi.advanceTimersByTimeAsync(1000)
  await credentials.ensureCredentialReadyForUpload()
  expect(service.calls).toHaveLength(1)
})
