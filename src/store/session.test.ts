import { type Answer, type SealedRequest, SEALING_INFO } from '@contract/envelope'
import { setActivePinia } from 'pinia'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { deriveKey, fromBase64, randomBytes, seal, toBase64, unseal } from '@/kit/crypto'
import { storage } from '@/kit/storage'
import { createStores } from '@/store'
import { setupRequest } from '@/utils/init'
import { request } from '@/utils/request'
import { useEncryptionStore } from './modules/encryption'
import { useUserStore } from './modules/user'

interface Heard {
  path: string
  token: string
  data: Record<string, unknown>
  envelope: SealedRequest
}

/** A service in miniature, with real sealing. Each test says what it answers. */
const server = {
  heard: [] as Heard[],
  answer: (_call: Heard): Answer | Promise<Answer> => ({ code: 200, data: {} }),
  spoil: (ciphertext: Uint8Array) => ciphertext,
  paths: () => server.heard.map(({ path }) => path),
}

async function playServer(): Promise<void> {
  const curve = { name: 'ECDH', namedCurve: 'P-256' }
  const { publicKey, privateKey } = await crypto.subtle.generateKey(curve, true, ['deriveBits'])
  const publicPoint = toBase64(new Uint8Array(await crypto.subtle.exportKey('spki', publicKey)))

  async function openEnvelope({ ephem_pub, salt, nonce, ciphertext }: SealedRequest) {
    const peer = await crypto.subtle.importKey('raw', fromBase64(ephem_pub), curve, false, [])
    const secret = await crypto.subtle.deriveBits({ name: 'ECDH', public: peer }, privateKey, 256)
    const key = await deriveKey(secret, fromBase64(salt), SEALING_INFO)
    return { key, text: await unseal(key, fromBase64(nonce), fromBase64(ciphertext)) }
  }

  window.fetch = async (address, init) => {
    const path = String(address).split('/varnel/v1/')[1]!
    if (path === 'server/public_key') {
      server.heard.push({ path, token: '', data: {}, envelope: {} as SealedRequest })
      return Response.json({ code: 200, data: { public_key: publicPoint } })
    }
    const envelope = JSON.parse(String(init?.body)) as SealedRequest
    const { key, text } = await openEnvelope(envelope)
    const token = new Headers(init?.headers).get('Authorization') ?? ''
    const heard = { path, token, data: JSON.parse(text) as Record<string, unknown>, envelope }
    server.heard.push(heard)
    const nonce = randomBytes(12)
    const ciphertext = server.spoil(await seal(key, nonce, JSON.stringify(await server.answer(heard))))
    return Response.json({ v: 1, nonce: toBase64(nonce), ciphertext: toBase64(ciphertext) })
  }
}

const refused = { code: 401, message: 'expired' }
const renewed = { code: 200, data: { access_token: 'new', refresh_token: 'refresh-2' } }
const toasts = () => controls.records('toast').map(({ name }) => name)
const restarts = () => controls.records('call').filter(({ name }) => name === 'app.restart').length

const ask = (path: string, data = {}) => request({ url: `/varnel/v1/${path}`, data })

let user: ReturnType<typeof useUserStore>

beforeAll(async () => {
  setActivePinia(createStores())
  await playServer()
  controls.set('app.restart', { answer: undefined })
  user = useUserStore()
  setupRequest({ user, encryption: useEncryptionStore() })
})

beforeEach(() => {
  user.expiresAt = 0
  user.setTokens('old', 'refresh-1', { clearLogoutGuard: true })
  server.heard = []
  server.answer = () => ({ code: 200, data: {} })
  server.spoil = (ciphertext) => ciphertext
  controls.forget()
})

test('ten calls that meet an expired token share one refresh and are answered in order, sealed anew', async () => {
  server.answer = ({ path, token, data }) => {
    if (path === 'token/refresh') return renewed
    return token === 'Bearer new' ? { code: 200, data } : refused
  }
  const answered: unknown[] = []
  const ids = Array.from({ length: 10 }, (_, index) => String(index))
  await Promise.all(
    ids.map(async (id) => {
      const [error, data] = await ask('moment', { id })
      answered.push(error ?? (data as { id?: string }).id)
    }),
  )
  expect(answered).toEqual(ids)
  expect(server.paths().filter((path) => path === 'token/refresh')).toHaveLength(1)
  const points = server.heard.slice(-20).map(({ envelope }) => envelope.ephem_pub)
  expect(new Set(points).size).toBe(points.length)
})

test('a token about to expire is refreshed ahead, once for all', async () => {
  server.answer = ({ path }) => (path === 'token/refresh' ? renewed : { code: 200, data: {} })
  user.expiresAt = Date.now() + 20_000
  await Promise.all([ask('user/info'), ask('user/info')])
  expect(server.heard.map(({ path, token }) => `${path} ${token}`)).toEqual([
    'token/refresh ',
    'user/info Bearer new',
    'user/info Bearer new',
  ])
})

test('what a former session asked for changes nothing in the next one', async () => {
  let answerLate = (_answer: Answer) => {}
  server.answer = () => new Promise((resolve) => (answerLate = resolve))
  for (const answer of [
    refused,
    { code: 401, reason: 'TOKEN_INVALID' } as const,
    { code: 200, data: { id: 'his' } },
  ]) {
    server.heard = []
    const late = ask('user/info')
    await expect.poll(server.paths).toContain('user/info')
    user.logout()
    user.setTokens('next user', 'refresh-next', { clearLogoutGuard: true })
    answerLate(answer)
    expect(await late).toEqual([{ code: 401, message: 'Token 刷新失败，请重新登录' }, undefined])
    expect(server.paths()).toEqual(['user/info'])
    expect(user.token).toBe('next user')
  }
})

test('an answer with one changed byte is not believed, and the key is fetched anew', async () => {
  server.spoil = (ciphertext) => ciphertext.with(3, ciphertext[3]! ^ 1)
  const [error, data] = await ask('user/info')
  expect([error?.message, data]).toEqual(['Response Decryption Failed', undefined])
  expect(toasts()).toEqual(['网络开小差了'])
  expect(server.paths()).toEqual(['user/info', 'server/public_key'])
})

test('no token, key or body appears in a log line', async () => {
  server.answer = () => ({ code: 500, message: 'broken' })
  await ask('safe_box/open', { password: '135790' })
  const lines = JSON.stringify(controls.records('log'))
  expect(lines).toContain('broken')
  for (const secret of ['old', 'refresh-1', '135790']) expect(lines).not.toContain(secret)
})

// The last one: after it the program is taken for restarting.
test('a refused refresh ends the session once, with one message', async () => {
  server.answer = () => refused
  let endings = 0
  const stop = bus.on('user:session-ended', () => endings++)
  const results = await Promise.all([1, 2, 3, 4, 5].map(() => ask('user/info')))
  stop()
  expect(results.map(([error]) => error?.code)).toEqual([401, 401, 401, 401, 401])
  expect(server.paths().filter((path) => path === 'token/refresh')).toHaveLength(1)
  expect(endings).toBe(1)
  expect(toasts()).toEqual([])
  expect(storage.get('varnel:logout:message')).toBe('登录已失效，请重新登录')
  expect(user.token).toBe('')
  await expect.poll(restarts).toBe(1)
})
