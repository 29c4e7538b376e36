import type { Path } from '@contract/calls'
import { type Answer, IDEMPOTENCY_KEY, REASON, type SealedRequest, SEALING_INFO } from '@contract/envelope'
import { setActivePinia } from 'pinia'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { deriveKey, fromBase64, randomBytes, seal, toBase64, unseal } from '@/kit/crypto'
import { pause } from '@/kit/pause'
import { storage } from '@/kit/storage'
import { createStores } from '@/store'
import { OWN_DATA } from '@/utils/inheritance'
import { setupRequest } from '@/utils/init'
import { clearLaunchPageActive, markLaunchPageActive, readLogoutMessage } from '@/utils/logout-state'
import { call, callToDelete } from '@/utils/request'
import { useEncryptionStore } from './modules/encryption'
import { useSafeVaultStore } from './modules/safe-vault'
import { useUserStore } from './modules/user'

interface ReceivedCall {
  path: string
  token: string
  inheritToken?: string
  /** Of a call that must not be carried out twice. */
  onceKey?: string
  data: Record<string, unknown>
  envelope: SealedRequest
}

/** A small server with real encryption. Each test sets its answers. */
const server = {
  received: [] as ReceivedCall[],
  /** A `Response` comes from somebody on the way. */
  answer: (_call: ReceivedCall): Answer | Response | Promise<Answer> => ({ code: 200, data: {} }),
  hasKey: true,
  damage: (ciphertext: Uint8Array) => ciphertext,
  /** Another key than the app's: the server can't read the call. */
  isKeyChanged: false,
  paths: () => server.received.map(({ path }) => path),
}

async function startServer(): Promise<void> {
  const curve = { name: 'ECDH', namedCurve: 'P-256' }
  const { publicKey, privateKey } = await crypto.subtle.generateKey(curve, true, ['deriveBits'])
  const publicPoint = toBase64(new Uint8Array(await crypto.subtle.exportKey('spki', publicKey)))

  async function openEnvelope({ ephem_pub, salt, nonce, ciphertext }: SealedRequest) {
    const peer = await crypto.subtle.importKey('raw', fromBase64(ephem_pub), curve, false, [])
    const secret = await crypto.subtle.deriveBits({ name: 'ECDH', public: peer }, privateKey, 256)
    const key = await deriveKey(secret, fromBase64(salt), SEALING_INFO)
    return { key, text: await unseal(key, fromBase64(nonce), fromBase64(ciphertext)) }
  }

  /** Calls are recorded in the order in which they came. */
  let reading: Promise<unknown> = Promise.resolve()
  window.fetch = async (address, init) => {
    const path = String(address).split('/varnel/v1/')[1]!
    if (path === 'server/public_key') {
      server.received.push({ path, token: '', data: {}, envelope: {} as SealedRequest })
      return Response.json(server.hasKey ? { code: 200, data: { public_key: publicPoint } } : { code: 500 })
    }
    const envelope = JSON.parse(String(init?.body)) as SealedRequest
    const opened = openEnvelope(envelope)
    await Promise.all([reading, (reading = opened)])
    const { key, text } = await opened
    const header = (name: string) => new Headers(init?.headers).get(name) ?? ''
    const [token, inheritToken] = [header('Authorization'), header('Inherit-Token')]
    const received = {
      path,
      token,
      inheritToken,
      onceKey: header(IDEMPOTENCY_KEY),
      data: JSON.parse(text) as Record<string, unknown>,
      envelope,
    }
    server.received.push(received)
    if (server.isKeyChanged) return Response.json({ code: 400, reason: REASON.KEY_CHANGED })
    const answer = await server.answer(received)
    if (answer instanceof Response) return answer
    const nonce = randomBytes(12)
    const ciphertext = server.damage(await seal(key, nonce, JSON.stringify(answer)))
    return Response.json({ v: 1, nonce: toBase64(nonce), ciphertext: toBase64(ciphertext) })
  }
}

const refused = { code: 401, message: 'expired' }
const renewed = { code: 200, data: { access_token: 'new', refresh_token: 'refresh-2' } }
const toasts = () => controls.records('toast').map(({ name }) => name)

const ask = (path: string, data = {}) => call(path as Path, data as never, { isShowToast: true })

function countSessionEnds(): () => number {
  let count = 0
  const stop = bus.on('user:session-ended', () => count++)
  return () => {
    stop()
    return count
  }
}

let user: ReturnType<typeof useUserStore>

beforeAll(async () => {
  setActivePinia(createStores())
  await startServer()
  user = useUserStore()
  setupRequest({ user, encryption: useEncryptionStore(), vault: useSafeVaultStore() })
})

beforeEach(async () => {
  await pause(1)
  user.expiresAt = 0
  user.setTokens('old', 'refresh-1', { clearLogoutGuard: true })
  server.received = []
  server.answer = () => ({ code: 200, data: {} })
  server.damage = (ciphertext) => ciphertext
  controls.forget()
})

test('calls with an expired token share one refresh and are sent again in order, without waiting for each other', async () => {
  let answerFirst = (_answer: Answer) => {}
  server.answer = async ({ path, token, data }) => {
    if (path === 'token/refresh') return pause(60).then(() => renewed)
    // The last call gets its 401 first.
    if (token !== 'Bearer new') return pause(20 - 2 * Number(data.id)).then(() => refused)
    return data.id === '0' ? new Promise((resolve) => (answerFirst = resolve)) : { code: 200, data }
  }
  const answered: unknown[] = []
  const ids = Array.from({ length: 10 }, (_, index) => String(index))
  const calls = ids.map(async (id) => {
    const [error, data] = await ask('moment', { id })
    answered.push(error ?? (data as { id?: string }).id)
  })
  await expect.poll(() => answered.length).toBe(9)
  answerFirst({ code: 200, data: { id: '0' } })
  await Promise.all(calls)
  expect(answered.at(-1)).toBe('0')
  expect(server.paths().filter((path) => path === 'token/refresh')).toHaveLength(1)
  expect(server.received.slice(-10).map(({ data }) => data.id)).toEqual(ids)
  const points = server.received.map(({ envelope }) => envelope.ephem_pub).filter(Boolean)
  expect(new Set(points).size).toBe(points.length)
})

test.each([
  ['expires soon is refreshed while calls go out with it', 20_000, 'old'],
  ['has expired is refreshed before the calls', 0, 'new'],
])('a token that %s, only once', async (_, timeLeft, token) => {
  let answerRefresh = (_answer: Answer) => {}
  server.answer = ({ path }) =>
    path === 'token/refresh' ? new Promise((resolve) => (answerRefresh = resolve)) : { code: 200, data: {} }
  user.expiresAt = Date.now() + timeLeft
  const calls = Promise.all([ask('user/info'), ask('user/info')])
  await expect.poll(server.paths).toContain('token/refresh')
  if (timeLeft) await calls
  answerRefresh(renewed)
  await calls
  await expect.poll(() => user.token).toBe('new')
  expect(server.received.map(({ path, token }) => `${path} ${token}`)).toEqual([
    'token/refresh ',
    `user/info Bearer ${token}`,
    `user/info Bearer ${token}`,
  ])
})

test('a repeated call still asks for the same data, the own or that of somebody who has left it', async () => {
  server.answer = ({ path, token }) => {
    if (path === 'token/refresh') return renewed
    return token === 'Bearer new' ? { code: 200, data: {} } : refused
  }
  user.setInheritToken('owner')
  const calls = [ask('moments'), call('user/info', {}, { isShowToast: false, ...OWN_DATA })]
  user.setInheritToken('')
  await Promise.all(calls)
  const tokensOf = (wanted: string) =>
    server.received.filter(({ path }) => path === wanted).map(({ inheritToken }) => inheritToken)
  expect([tokensOf('moments'), tokensOf('user/info')]).toEqual([
    ['owner', 'owner'],
    ['', ''],
  ])
})

test("a gateway's 404 does not say that something is gone", async () => {
  server.answer = () => new Response('', { status: 404 })
  expect(await callToDelete('moment/delete', { id: '1' })).toBe(false)
})

test.each([
  ['once, at once after a lost answer', 1, () => {}],
  ['again after a deletion', 2, () => callToDelete('moment/comment/delete', { comment_id: '1' })],
  [
    'again the next day, though the phone slept',
    2,
    () => vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 9e7),
  ],
])('the same comment counts %s', async (_, count, meanwhile) => {
  const say = () => ask('moment/comment/create', { moment_id: '1', content: '好看' })
  server.answer = () => new Response('', { status: 502 })
  await say()
  server.answer = () => ({ code: 200, data: {} })
  await meanwhile()
  await say()
  const keysOf = () => server.received.map(({ onceKey }) => onceKey).filter(Boolean)
  expect([keysOf().length, new Set(keysOf()).size]).toEqual([3, count])
  await say()
  expect(new Set(keysOf()).size).toBe(count + 1)
  vi.restoreAllMocks()
})

test('answers to calls of a former session change nothing in the next one', async () => {
  let answerLate = (_answer: Answer) => {}
  server.answer = () => new Promise((resolve) => (answerLate = resolve))
  for (const answer of [
    refused,
    { code: 401, reason: 'TOKEN_INVALID' } as const,
    { code: 200, data: { id: 'his' } },
  ]) {
    server.received = []
    const late = ask('user/info')
    await expect.poll(server.paths).toContain('user/info')
    user.logout()
    user.setTokens('next user', 'refresh-next', { clearLogoutGuard: true })
    answerLate(answer)
    expect(await late).toEqual([
      { code: 401, message: 'Token 刷新失败，请重新登录', isHandled: true },
      undefined,
    ])
    expect(server.paths()).toEqual(['user/info'])
    expect(user.token).toBe('next user')
  }
})

test('a refused vault token closes the vault, unless the user has opened it again', async () => {
  const vault = useSafeVaultStore()
  const answer = { code: 403, reason: REASON.SAFE_BOX_TOKEN_INVALID }
  let answerLate = () => {}
  server.answer = () => new Promise((resolve) => (answerLate = () => resolve(answer)))
  vault.setSafeBoxToken('first')
  const late = ask('safe_box/folders')
  await expect.poll(server.paths).toContain('safe_box/folders')
  vault.setSafeBoxToken('second')
  answerLate()
  expect((await late)[0]?.isHandled).toBe(true)
  expect(vault.safeBoxToken).toBe('second')
  server.answer = () => answer
  await ask('safe_box/folders')
  expect([vault.safeBoxToken, user.token, toasts()]).toEqual(['', 'old', []])
})

test.each([
  ['waits for a new token', 0, ['token/refresh']],
  ['was refused', 20_000_000, ['user/info', 'token/refresh']],
])('a call that %s during a sign-in does not concern the next user', async (_, timeLeft, paths) => {
  let answerLate = (_answer: Answer) => {}
  server.answer = ({ path }) =>
    path === 'token/refresh' ? new Promise((resolve) => (answerLate = resolve)) : refused
  user.expiresAt = Date.now() + timeLeft
  const call = ask('user/info')
  await expect.poll(server.paths).toEqual(paths)
  const sessionEnds = countSessionEnds()
  user.setTokens('next user', 'refresh-next', { clearLogoutGuard: true })
  answerLate(renewed)
  expect((await call)[0]?.code).toBe(401)
  expect(server.paths()).toEqual(paths)
  expect([user.token, user.refreshToken, sessionEnds()]).toEqual(['next user', 'refresh-next', 1])
})

const broken = { code: 500, message: 'broken' }
const cut = () => Promise.reject(new TypeError('cut off'))

test.each([
  ['a renewal after an error', [() => broken, () => renewed], true],
  ['a renewal after a cut line', [cut, () => renewed], true],
  ['two failures', [cut, () => broken], false],
  ['a refusal', [() => refused], false],
])('a refresh ends with %s', async (_, answers, isRenewed) => {
  const left = [...answers]
  server.answer = () => left.shift()!()
  expect(await user.silentRefresh()).toBe(isRenewed)
  expect(server.received).toHaveLength(answers.length)
})

test('a refresh that failed is not repeated for the next user', async () => {
  server.answer = () => broken
  const refresh = user.silentRefresh()
  await expect.poll(server.paths).toEqual(['token/refresh'])
  await pause(50)
  user.setTokens('next user', 'refresh-next', { clearLogoutGuard: true })
  expect(await refresh).toBe(false)
  expect(server.paths()).toEqual(['token/refresh'])
})

test.each([
  ['a late answer does not replace newer tokens', 'second'],
  ['a late answer counts if the second request fails', 'first'],
])('a refresh without an answer is sent again, and %s', async (_, token) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const answers: ((answer: Answer) => void)[] = []
  server.answer = () => new Promise((resolve) => answers.push(resolve))
  const waiting = [user.silentRefresh(), user.silentRefresh()]
  await expect.poll(() => answers.length).toBe(1)
  await vi.advanceTimersByTimeAsync(16_000)
  await expect.poll(() => answers.length).toBe(2)
  const tokens = (name: string) => ({ code: 200, data: { access_token: name, refresh_token: `${name}-2` } })
  answers[1]!(token === 'second' ? tokens('second') : broken)
  if (token === 'second') await Promise.all(waiting)
  vi.useRealTimers()
  await pause(50)
  answers[0]!(tokens('first'))
  expect(await Promise.all(waiting)).toEqual([true, true])
  await pause(50)
  expect([user.token, user.refreshToken]).toEqual([token, `${token}-2`])
})

test('the key is fetched again after a damaged answer or a change, at most once a minute', async () => {
  server.damage = (ciphertext) => ciphertext.with(3, ciphertext[3]! ^ 1)
  server.hasKey = false
  const [error, data] = await ask('user/info')
  expect([error?.message, data]).toEqual(['Response Decryption Failed', undefined])
  expect(toasts()).toEqual(['网络开小差了'])
  server.hasKey = true
  server.isKeyChanged = true
  await ask('user/info')
  server.isKeyChanged = false
  await ask('user/info')
  const renewal = ['user/info', 'server/public_key']
  expect(server.paths()).toEqual([...renewal, ...renewal, 'user/info'])
})

test('the log contains no token, key or body', async () => {
  server.answer = () => ({ code: 500, message: 'broken' })
  await ask('safe_box/open', { password: '135790' })
  const lines = JSON.stringify(controls.records('log'))
  expect(lines).toContain('broken')
  for (const secret of ['old', 'refresh-1', '135790']) expect(lines).not.toContain(secret)
})

test('a call that was cancelled before it was sent is not sent', async () => {
  const cancelled = new AbortController()
  const answer = call('user/info', {}, { signal: cancelled.signal, isShowToast: true })
  cancelled.abort()
  expect((await answer)[0]?.isAbort).toBe(true)
  expect([...server.paths(), ...toasts()]).toEqual([])
})

test('the question for the real name takes the place of a toast', async () => {
  const showConfirm = vi.fn((_texts: object, answer: (choice: object) => void) =>
    answer({ confirmed: false }),
  )
  window.mivraShell = { plugins: { UniConfirmDialogModule: { showConfirm } } }
  server.answer = () => ({ code: 403, message: '请先实名', reason: REASON.REAL_NAME })
  await ask('moment/publish')
  expect([showConfirm.mock.calls.length, ...toasts()]).toEqual([1])
})

test('no header value stops a call', async () => {
  storage.set('varnel:device:oaid', 'java.lang.SecurityException: not allowed\n\tat com.x')
  user.setInheritToken('line\nbreak')
  expect(await ask('user/info')).toEqual([undefined, {}])
})

test('without a key of the server a tap shows that the network fails', async () => {
  const key = useEncryptionStore()
  const known = key.serverPublicKey
  Object.assign(key, { serverPublicKey: '' })
  server.hasKey = false
  await ask('moment/delete')
  await call('user/info', {}, { isShowToast: false })
  expect(toasts()).toEqual(['网络开小差了'])
  server.hasKey = true
  Object.assign(key, { serverPublicKey: known })
})

test.each([
  [
    'an invalid token',
    3,
    () => ({ code: 401, reason: REASON.TOKEN_INVALID }),
    ['user/info', 'user/info', 'user/info'],
  ],
  [
    'a refused new token',
    1,
    ({ path }: ReceivedCall) => (path === 'token/refresh' ? renewed : refused),
    ['user/info', 'token/refresh', 'user/info'],
  ],
])('%s ends the session once, and other errors are silent meanwhile', async (_, count, answer, paths) => {
  markLaunchPageActive()
  server.answer = answer
  const sessionEnds = countSessionEnds()
  await Promise.all(Array.from({ length: count }, () => ask('user/info')))
  expect([sessionEnds(), ...server.paths()]).toEqual([1, ...paths])
  server.answer = () => broken
  await call('sms/code/send', { phone: '', type: 1 }, { needToken: false, isShowToast: true })
  clearLaunchPageActive()
  expect([user.token, readLogoutMessage(), ...toasts()]).toEqual(['', '登录已失效，请重新登录'])
  // For 1 s after a sign-out others are ignored: wait for the next test.
  await pause(1000)
})
