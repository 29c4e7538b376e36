/*
 * Drives a running backend over HTTP and WebSocket, from sealed calls and sessions to stored
 * objects. One set of services serves the whole run, so accounts, codes and the clock carry over
 * from test to test: whoever moves the clock sets it back to 0 before ending. Tests that need a
 * restart, or a backend without test controls, start their own. Time limits are tested by moving
 * the backend's clock, not by waiting.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { createServer } from 'vite'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { AI_WRITING_PATH } from '../../contract/ai-writing'
import type { AnswerOf, Path, RequestOf } from '../../contract/calls'
import { type Answer, API_PREFIX, IDEMPOTENCY_KEY, REASON } from '../../contract/envelope'
import { quickLoginToken } from '../../contract/quick-login'
import { startBackend } from '../start'
import { App, draft, sealed, startTestServices } from '../test-services'

/**
 * Filled by `beforeAll`, so it can be read inside tests and helpers but not while the `describe`
 * blocks are being collected.
 */
let services: Awaited<ReturnType<typeof startTestServices>>
beforeAll(async () => void (services = await startTestServices()))
afterAll(() => services.close())

/**
 * Sets the distance from the present and doesn't add to the last one: after 7201, a call with 7201
 * + 61 moves on by 61 seconds, and 0 returns to now.
 */
const moveClock = (seconds: number) => services.app().post('/stand-in/clock', { offset: seconds * 1000 })

describe('the road of a call', () => {
  it('answers a sealed call sealed, and refuses it with one changed byte', async () => {
    const app = services.app()
    const key = await app.post<Answer<{ public_key: string }>>(`${API_PREFIX}server/public_key`, '')
    const { envelope, open } = await sealed(key.data!.public_key, { phone: '13900000000', type: 1 })
    const path = `${API_PREFIX}sms/code/send`
    expect(await open(await app.post(path, envelope))).toEqual({ code: 200, message: 'ok', data: {} })

    const changed = Buffer.from(envelope.ciphertext, 'base64')
    // One flipped bit is enough for the GCM tag not to fit. The refusal is read without `open`,
    // because a request that couldn't be opened leaves no session key to seal an answer with.
    changed[3]! ^= 1
    const answer = await app.post<Answer>(path, { ...envelope, ciphertext: changed.toString('base64') })
    expect(answer).toMatchObject({ code: 400, reason: REASON.KEY_CHANGED })
  })

  it('changes nothing twice when a browser repeats a call after a broken connection, and reads anew', async () => {
    const app = services.app()
    const phone = '13900000011'
    const key = await app.post<Answer<{ public_key: string }>>(`${API_PREFIX}server/public_key`, '')
    const repeated = async <P extends Path>(path: P, request: RequestOf<P>, meanwhile = async () => {}) => {
      const { envelope, open } = await sealed(key.data!.public_key, request)
      // The same envelope goes out both times, byte for byte, as when a browser repeats a request
      // by itself. Sealing anew for the second call would test something else.
      const send = async () => open(await app.post(API_PREFIX + path, envelope))
      const answer = await send()
      await meanwhile()
      return [answer, await send()] as Answer<AnswerOf<P>>[]
    }
    await app.ask('sms/code/send', { phone, type: 1 })
    // A code is good for one login, so carrying this out again would be refused. An equal second
    // answer, tokens included, shows that the first was given again.
    const [first, second] = await repeated('mobile/login', { phone, code: '1234' })
    expect(first!.code).toBe(200)
    expect(second).toEqual(first)

    app.headers.authorization = `Bearer ${first!.data!.access_token}`
    await app.ask('safe_box/password/set', { password: '135790' })
    // Both answers must say that two tries are left. Had the repeated call counted as another
    // wrong password, the second would name a smaller number.
    const tries = await repeated('safe_box/open', { password: '000000' })
    expect(tries.map(({ message }) => message)).toEqual(Array(2).fill('密码错误，还可尝试2次'))

    const save = async () => void (await app.ask('moment/save', draft()))
    // Reading is the exception: a moment saved between the two sendings must turn 0 hits into 1,
    // so an answer kept from the first sending would fail here.
    const searches = await repeated('search/site/keyword', { keyword: '雨' }, save)
    expect(searches.map(({ data }) => data!.private_moments!.length)).toEqual([0, 1])
  })

  it('carries out a call with a key once, also over a restart, and another user’s like any other', async () => {
    const dataFolder = mkdtempSync(join(tmpdir(), 'mivra-'))
    const withKey = async (origin: string, phone: string, key: string) => {
      const app = await new App(origin).signIn(phone)
      // Set after signing in, so that the calls of the sign-in don't go out under this key
      // themselves.
      app.headers[IDEMPOTENCY_KEY] = key
      return app
    }
    const publish = async (origin: string, phone: string, key: string, text = '明天开会') =>
      (await (await withKey(origin, phone, key)).ask('key_day/publish', { text, is_private: 0 })).id
    const first = await startBackend({ port: 0, dataFolder })
    const id = await publish(first.backend.apiOrigin, '13800000001', 'one')
    await first.close()
    // The same folder under a new backend: what it knows of the key `one` can only come from what
    // the first one stored before closing.
    const { backend, close } = await startBackend({ port: 0, dataFolder })
    // The old id comes back only if user, key and content all agree. The three calls after this
    // change one of them each, and each must publish something new.
    expect(await publish(backend.apiOrigin, '13800000001', 'one')).toBe(id)
    expect(await publish(backend.apiOrigin, '13800000001', 'two')).not.toBe(id)
    expect(await publish(backend.apiOrigin, '13800000002', 'one')).not.toBe(id)
    expect(await publish(backend.apiOrigin, '13800000001', 'one', '后天开会')).not.toBe(id)

    const app = await withKey(backend.apiOrigin, '13800000001', 'one')
    // Two paths get the same key and the same body. If the path didn't count, the second call
    // would be answered with the first one's result and the category would be missing from the
    // list.
    await app.ask('moment/tag/save', { name: '开会' })
    await app.ask('key_day/category/save', { name: '开会' })
    expect((await app.ask('key_day/categories', {})).categories!.map(({ name }) => name)).toContain('开会')
    // A secret isn't stored to be answered again.
    const open = async () => (await app.ask('safe_box/open', { password: '135790' })).safe_box_token
    expect(await open()).not.toBe(await open())
    await close()
    rmSync(dataFolder, { recursive: true })
  })

  // The bodies fail at different depths. Broken JSON, `[]`, `null` and wrong sizes don't get past
  // the reading of the envelope; the point has the right 65 bytes and fails only when the shared
  // secret is computed. The sign-in at the end shows that the backend still serves others.
  it.each([
    ['no JSON', '{"v":1'],
    ['no envelope', '[]'],
    ['null', 'null'],
    ['wrong sizes', { v: 1, ephem_pub: 'AA==', salt: '', nonce: '', ciphertext: 7 }],
    [
      'a point off the curve',
      {
        v: 1,
        ephem_pub: btoa('\x04'.repeat(65)),
        salt: btoa('s'.repeat(32)),
        nonce: btoa('n'.repeat(12)),
        ciphertext: btoa('c'.repeat(40)),
      },
    ],
    ['three megabytes', 'x'.repeat(3 * 1024 * 1024)],
  ])('answers a body that is %s, and goes on', async (_, body) => {
    const { code } = await services.app().post<Answer>(`${API_PREFIX}user/info`, body)
    expect([400, 413]).toContain(code)
    await services.signedIn('13800000001')
  })

  it.each(['no json', 'null', '{"content":5}', 'x'.repeat(3 * 1024 * 1024)])(
    'hangs up on a writer’s client who sends %.12s, and goes on',
    async (message) => {
      const { headers } = await services.signedIn('13800000001')
      // Browsers can't set headers on a WebSocket, so the proof travels in the query and has to be
      // encoded for it.
      const token = encodeURIComponent(headers.authorization!)
      const socket = new WebSocket(`${services.backend.apiOrigin}${AI_WRITING_PATH}?token=${token}`)
      await once(socket, 'open')
      socket.send(message)
      // Waits for the other side to hang up, as the test doesn't close the socket itself; a
      // connection left open would run into the time limit.
      await once(socket, 'close')
      await services.signedIn('13800000001')
    },
  )

  it('refuses fields of an unknown form or length, and paths that name nothing', async () => {
    const app = await services.signedIn('13800000001')
    // The cast drops the types of paths and requests, which would otherwise keep these malformed
    // calls from compiling.
    const call = app.call.bind(app) as (path: string, request: unknown) => Promise<Answer>
    expect(await call('user/real_name_auth', { name: { $gt: '' }, id_card: 1 })).toMatchObject({ code: 400 })
    expect(await call('mobile/login', ['13800000001'])).toMatchObject({ code: 400 })
    // Plain objects inherit a `constructor`, so a lookup of the path by name alone would find a
    // function here instead of nothing.
    expect(await call('constructor', {})).toMatchObject({ code: 404 })
    // The texts take about 900 kB and the numbers 200 kB. The answer must be 400, so it's the
    // rules for the fields that have to refuse them.
    const long = { hobbies: ['长'.repeat(300_000)], display_types: Array(100_000).fill(1) as 1[] }
    expect(await call('user/hobbies/update', long)).toMatchObject({ code: 400 })
    expect(await call('user/display_types/update', long)).toMatchObject({ code: 400 })
    expect(await call('user/desc/update', { desc: long.hobbies[0] })).toMatchObject({ code: 400 })
    expect(await call('import_link', { link: 'x'.repeat(501) })).toMatchObject({ code: 400 })
    const school = { name: '深圳大学', stage: 4 }
    const codes = []
    for (let count = 0; count < 22; count++) codes.push((await call('user/school/save', { school })).code)
    // The limit must be met somewhere within 22 saves; the test leaves open at which one.
    expect(codes).toContain(400)
    // The first four look like dates: a five-digit year, a 13th month, a 30 February and a 25th
    // hour. A check of the digits' pattern alone would let some of them through.
    for (const start_time of ['99999-01-01', '2026-13-01', '2026-02-30', '2026-01-01 25:00', 'soon'])
      expect(await call('key_day/update', { type: 3, title: '搬家', start_time })).toMatchObject({
        code: 400,
      })
  })
})

describe('the door', () => {
  // The default for `apiOrigin` is worked out at each call, by which time `services` is filled.
  const statusFor = async (path: string, origin: string, apiOrigin = services.backend.apiOrigin) =>
    (await fetch(apiOrigin + path, { method: 'POST', headers: { origin }, body: '{}' })).status

  it.each([
    ['http://localhost:5173', 200],
    ['http://localhost.example.com', 403],
    ['http://example.com/http://localhost', 403],
    ['http://127.0.0.1:5173', 403],
    ['null', 403],
  ])('answers pages of %s with %i', async (origin, status) =>
    expect(await statusFor(`${API_PREFIX}server/public_key`, origin)).toBe(status),
  )

  it('opens to this machine only, and to tests only when it was told so', async () => {
    const { apiOrigin } = services.backend
    await expect(fetch(apiOrigin.replace('localhost', '127.0.0.2'))).rejects.toThrow()
    expect(await statusFor('/stand-in/clear', apiOrigin)).toBe(200)
    // This origin may make calls, as the cases above show, but may not use the test controls;
    // those answer the backend's own origin. Without controls the path is 404 even for that one.
    expect(await statusFor('/stand-in/clear', 'http://localhost:5173')).toBe(403)
    const real = await startTestServices({ controls: false })
    expect(await statusFor('/stand-in/clear', real.backend.apiOrigin, real.backend.apiOrigin)).toBe(404)
    await real.close()
  })

  it('has none beside it: the app’s address serves only the app, only to its own pages', async () => {
    const app = await createServer({
      server: { port: 0, strictPort: false },
      optimizeDeps: { noDiscovery: true },
    })
    await app.listen()
    const ask = (path: string) =>
      fetch(new URL(path, app.resolvedUrls!.local[0]), { headers: { origin: 'http://localhost:1' } })
    const source = await ask('/src/main.ts')
    // Status 200 is fine here: it's the browser that keeps a foreign page from reading an answer
    // without this header.
    expect([source.status, source.headers.get('access-control-allow-origin')]).toEqual([200, null])
    for (const path of ['/README.md', '/README.md?raw', `/@fs${process.cwd()}/README.md`])
      expect((await ask(path)).status).toBe(403)
    await app.close()
  })

  // A misspelt path, a misspelt field, a fault without an effect and an unknown value. Each must
  // be reported, since a fault that silently never strikes would let a test pass without testing
  // anything.
  it.each([
    ['fault', { path: 'moment/sav', times: 1, code: 500 }],
    ['fault', { path: 'moment/save', time: 1, code: 500 }],
    ['fault', { path: 'moment/save', times: 1 }],
    ['settings', { counts: 'texts' }],
  ])('tells a test that %s can’t be %j', async (name, request) =>
    expect(await services.app().post(`/stand-in/${name}`, request)).toEqual({ error: expect.any(String) }),
  )
})

describe('proofs', () => {
  it('are good as they were signed, and not with one part changed', async () => {
    const owner = await services.signedIn('13800000001')
    const other = await services.signedIn('13800000002')
    const [head, , signature] = owner.headers.authorization!.split('.')
    const payload = other.headers.authorization!.split('.')[1]
    // Head, payload and signature are each genuine, but the signature was made over the owner's
    // payload and not over this one.
    owner.headers.authorization = [head, payload, signature].join('.')
    expect(await owner.call('user/info', {})).toMatchObject({ code: 401 })

    // Signing in again replaces the spoilt header, which the following calls couldn't use.
    await owner.signIn('13800000001')
    owner.headers['safe-box-token'] = (
      await owner.ask('safe_box/open', { password: '135790' })
    ).safe_box_token!
    const { url, credential } = await owner.upload('a picture', { isVault: true })
    const { pre_signed_url = '' } = await owner.ask('tos/object/pre_signed_url', { url })
    const status = async (address: string, headers = {}) => (await fetch(address, { headers })).status
    expect(await status(pre_signed_url)).toBe(200)
    // Puts a 9 in place of the first digit, so that 3600, say, would become 9600. The signature
    // must cover the expiry, or anyone could prolong an address.
    expect(await status(pre_signed_url.replace(/(?<=Expires=)\d/, '9'))).toBe(403)
    const stranger = await other.upload('', { isVault: true })
    const parts = [credential, stranger.credential].map((one) => one['x-tos-security-token'].split('.'))
    const forged = [parts[0]![0], parts[0]![1], parts[1]![2]].join('.')
    // The unchanged credential is tried first, so the 403 after it can only come from the
    // exchanged signature.
    expect(await status(url, credential)).toBe(200)
    expect(await status(url, { ...credential, 'x-tos-security-token': forged })).toBe(403)
  })

  it('open one step once, to the one who was asked for them', async () => {
    const owner = await services.signedIn('13900000021')
    const thief = await services.signedIn('13900000022')
    const token = quickLoginToken('13900000023')
    expect([
      (await owner.call('mobile/quick_login', { token })).code,
      (await owner.call('mobile/quick_login', { token })).code,
    ]).toEqual([200, 400])

    // The same person earns two tokens for different steps: one for resetting the vault password,
    // one for changing the phone number. The first must not pass for the second.
    await owner.ask('sms/code/send', { phone: '13900000021', type: 2 })
    const vaultToken = (await owner.ask('safe_box/password/reset/verify', { code: '1234' })).token!
    await owner.ask('sms/code/send', { phone: '13900000021', type: 3 })
    const { verify_token = '' } = await owner.ask('account/phone/update/verify_current', {
      current_code: '1234',
    })
    const confirm = async (app: App, phone: string, verify_token: string) =>
      (await app.call('account/phone/update/confirm', { phone, new_code: '1234', verify_token })).code
    const sendCode = (app: App, phone: string) => app.ask('sms/code/send', { phone, type: 4 })

    const [taken, free] = ['13900000024', '13900000025']
    await sendCode(thief, taken)
    expect(await confirm(thief, taken, verify_token)).toBe(400)
    await sendCode(owner, taken)
    expect(await confirm(owner, taken, vaultToken)).toBe(400)
    await thief.ask('sms/code/send', { phone: '13900000022', type: 3 })
    const own = await thief.ask('account/phone/update/verify_current', { current_code: '1234' })
    // His own proof is valid this time, but the last code for this number was sent at the owner's
    // request, so it isn't his to use.
    expect(await confirm(thief, taken, own.verify_token!)).toBe(400)
    // No new code is sent before this call, so the refusals above must not have used up the
    // owner's code or token.
    expect(await confirm(owner, taken, verify_token)).toBe(200)
    await sendCode(owner, free)
    // The code for this number is fresh; what is spent is `verify_token`, by the change that just
    // succeeded.
    expect(await confirm(owner, free, verify_token)).toBe(400)
  })
})

describe('sessions', () => {
  it('ends the access token in time; the refresh token goes on, and its forerunner for a minute', async () => {
    const app = services.app()
    await app.ask('sms/code/send', { phone: '13800000002', type: 1 })
    const first = await app.ask('mobile/login', { phone: '13800000002', code: '1234' })
    app.headers.authorization = `Bearer ${first.access_token}`
    expect((await app.ask('user/info', {})).user?.username).toBe('周岩')

    await moveClock(7201)
    expect(await app.call('user/info', {})).toMatchObject({ code: 401 })
    const refresh_token = first.refresh_token!
    await app.ask('token/refresh', { refresh_token })
    // The first refresh has already replaced this token. It must work once more, as for a client
    // that lost the answer, but no longer 61 seconds later.
    const second = await app.ask('token/refresh', { refresh_token })
    app.headers.authorization = `Bearer ${second.access_token}`
    await app.ask('user/info', {})
    await moveClock(7201 + 61)
    expect(await app.call('token/refresh', { refresh_token })).toMatchObject({ code: 401 })

    const { url, credential: headers } = await app.upload('a photo')
    const uploadAgain = async () => (await fetch(url, { method: 'PUT', body: 'a photo', headers })).status
    await app.ask('token/refresh', { refresh_token: second.refresh_token! })
    expect(await uploadAgain()).toBe(200)
    // An upload that straddles the logout: its first bytes are sent before, its end after. The
    // session must therefore be checked again once the body is complete, and the stored photo must
    // stay as it was until then.
    const underWay = request(url, { method: 'PUT', headers })
    await new Promise((sent) => underWay.write('another', sent))
    await app.ask('account/logout', {})
    underWay.end()
    expect((await once(underWay, 'response'))[0]).toMatchObject({ statusCode: 403 })
    expect(await (await fetch(url)).text()).toBe('a photo')
    expect(await uploadAgain()).toBe(403)
    expect(await app.call('user/info', {})).toMatchObject({ code: 401 })
    // This token was replaced moments ago and would still be within its minute; logging out ends
    // that too.
    expect(await app.call('token/refresh', { refresh_token: second.refresh_token! })).toMatchObject({
      code: 401,
    })
    await moveClock(0)
  })

  it('takes a code once, within ten minutes, and not after five guesses', async () => {
    const app = services.app()
    const phone = '13900000001'
    const login = async (code: string) => (await app.call('mobile/login', { phone, code })).code
    const send = () => app.ask('sms/code/send', { phone, type: 1 })

    // The code used throughout the tests is worth nothing before one was sent.
    expect(await login('1234')).toBe(400)
    await send()
    expect(await login('1234')).toBe(200)
    expect(await login('1234')).toBe(400)

    await send()
    for (let guess = 0; guess < 5; guess++) expect(await login('0000')).toBe(400)
    // The right code fails after five wrong ones, so guessing uses up the code itself.
    expect(await login('1234')).toBe(400)

    await send()
    await moveClock(601)
    expect(await login('1234')).toBe(400)
    await moveClock(0)
  })

  it('ends every session and credential of an account that closes, and gives a number to one account alone', async () => {
    const [phone, other] = ['13900000031', '13900000032']
    const [app, second, neighbour] = [
      await services.signedIn(phone),
      await services.signedIn(phone),
      await services.signedIn(other),
    ]
    await neighbour.ask('sms/code/send', { phone: other, type: 3 })
    const { verify_token = '' } = await neighbour.ask('account/phone/update/verify_current', {
      current_code: '1234',
    })
    await neighbour.call('sms/code/send', { phone, type: 4 })
    const change = { phone, new_code: '1234', verify_token }
    // The number belongs to an open account. Whether the sending or only the change is refused is
    // left open; the change just must not succeed.
    expect((await neighbour.call('account/phone/update/confirm', change)).code).not.toBe(200)

    const { url, credential: headers } = await app.upload('a photo')
    await app.ask('account/close', {})
    expect((await second.call('user/info', {})).code).toBe(401)
    const uploadAgain = async () => (await fetch(url, { method: 'PUT', body: 'another', headers })).status
    expect(await uploadAgain()).toBe(403)
    // Whoever takes his account back doesn't bring back what others have of it.
    await services.signedIn(phone)
    expect(await uploadAgain()).toBe(403)
  })

  it('takes a closing account back for a week, then forgets it', async () => {
    const phone = '13900000002'
    // Asking for the id means signing in, and that takes a closing account back. Each check is
    // thus also a step of the story.
    const userId = async () => (await (await services.signedIn(phone)).ask('user/info', {})).user!.id
    const close = async () => (await services.signedIn(phone)).ask('account/close', {})
    const id = await userId()
    await close()
    await moveClock(6 * 24 * 3600)
    expect(await userId()).toBe(id)
    await moveClock(8 * 24 * 3600)
    // More than a week after the closing, yet the same account: the sign-in on day 6 has called
    // the closing off.
    expect(await userId()).toBe(id)
    await close()
    // A clock that is ten years ahead for a moment ends nobody.
    for (const day of [3650, 8]) {
      await moveClock(day * 24 * 3600)
      await services.app().call('user/info', {})
    }
    // Looks into the state instead of calling `userId`, whose sign-in would call off the closing
    // that the next step needs. Day 16 is then eight days after the closing on day 8.
    expect(services.backend.state.accounts.has(id!)).toBe(true)
    await moveClock(16 * 24 * 3600)
    expect(await userId()).not.toBe(id)
    await moveClock(0)
  })
})

describe('stored objects', () => {
  const status = async (url: string, headers = {}) => (await fetch(url, { headers })).status

  it('serves a photo whole and in parts, to everyone', async () => {
    const { url } = await (await services.signedIn('13800000001')).upload('a picture')
    expect(await (await fetch(`${url}?x-tos-process=image/auto-orient,1`)).text()).toBe('a picture')
    const part = await fetch(url, { headers: { range: 'bytes=2-4' } })
    // With `sandbox`, a browser that opens an upload as a page runs no scripts in it and gives it
    // no origin to act from.
    expect(part.headers.get('content-security-policy')).toBe('sandbox')
    // Both ends of the range count: bytes 2, 3 and 4 of the nine in "a picture" are "pic".
    expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([
      206,
      'bytes 2-4/9',
      'pic',
    ])
  })

  it('makes no picture of a length that can’t be, nor of a drawing, which may name other files', async () => {
    const app = await services.signedIn('13800000001')
    const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>'
    const { url } = await app.upload(drawing, { headers: { 'content-type': 'image/svg+xml' } })
    const resized = (length: string) => fetch(`${url}?x-tos-process=image/resize,m_lfit,l_${length}`)
    for (const length of ['0', '-1', '10000', '']) expect((await resized(length)).status).toBe(400)
    // A valid length, and still the drawing comes back as text, letter for letter, rather than
    // rendered.
    expect(await (await resized('720')).text()).toBe(drawing)
  })

  it('makes a smaller picture by its shorter side, so that a long screenshot stays readable', async () => {
    const app = await services.signedIn('13800000001')
    const create = { width: 200, height: 900, channels: 3, background: 'red' } as const
    const { url } = await app.upload(new Uint8Array(await sharp({ create }).jpeg().toBuffer()))
    const sizeOf = async (limit: string) => {
      const answer = await fetch(`${url}?x-tos-process=image/auto-orient,1/resize,m_lfit,${limit}`)
      const { width, height } = await sharp(await answer.arrayBuffer()).metadata()
      return [width, height]
    }
    // Halving the shorter side from 200 to 100 leaves 450 of 900. By the longer side, 900 to 100,
    // only 22 of 200 remain. A limit of 300 exceeds the shorter side, and nothing is enlarged.
    expect(await sizeOf('s_100')).toEqual([100, 450])
    expect(await sizeOf('l_100')).toEqual([22, 100])
    expect(await sizeOf('s_300')).toEqual([200, 900])
  })

  it('opens a vault object to its owner alone, and only while his vault is open', async () => {
    const owner = await services.signedIn('13800000001')
    const other = await services.signedIn('13800000002')
    const { url, credential } = await owner.upload('a picture', { isVault: true })
    const stranger = await other.upload('a picture', { isVault: true })
    expect(await status(url)).toBe(403)
    expect(await status(url, credential)).toBe(403)
    expect(await status(url, stranger.credential)).toBe(403)
    // A stranger hears 404, as if there were no such object, while the owner is told that his
    // vault is closed.
    expect(await other.call('tos/object/pre_signed_url', { url })).toMatchObject({ code: 404 })
    const closed = { reason: REASON.SAFE_BOX_TOKEN_INVALID }
    expect(await owner.call('tos/object/pre_signed_url', { url })).toMatchObject(closed)
    expect(await owner.call('ocr', { image_url: url })).toMatchObject(closed)

    const { safe_box_token } = await owner.ask('safe_box/open', { password: '135790' })
    owner.headers['safe-box-token'] = safe_box_token!
    // Uploaded just for its credential, which is issued while the vault is open and so may read
    // from it.
    const reader = await owner.upload('', { isVault: true })
    const opened = await fetch(url, { headers: reader.credential })
    expect([opened.status, opened.headers.get('cache-control')]).toEqual([200, 'no-store'])
    await moveClock(7100)
    const late = await owner.upload('', { isVault: true })
    expect(await status(url, late.credential)).toBe(200)
    await moveClock(7201)
    // The credential is only 101 seconds old, but the vault was opened more than two hours ago: a
    // credential must not outlast the opening it rests on.
    expect(await status(url, late.credential)).toBe(403)
    await moveClock(0)
    await services.app().post('/stand-in/session', { phone: '13800000001', do: 'vault_expire' })
    // The clock is back, so age can't be the reason; the ended opening is. Putting something into
    // the closed vault still works afterwards.
    expect(await status(url, reader.credential)).toBe(403)
    expect(await owner.upload('', { isVault: true })).toMatchObject({ status: 200 })
  })

  it('refuses uploads outside the own folder, without the seal, and with an old credential', async () => {
    const app = await services.signedIn('13800000001')
    expect((await app.upload('', { name: '../user-zhou-yan/a.jpg' })).status).toBe(403)
    expect(
      (await app.upload('', { isVault: true, headers: { 'x-tos-server-side-encryption': '' } })).status,
    ).toBe(403)
    const { safe_box_token } = await app.ask('safe_box/open', { password: '135790' })
    app.headers['safe-box-token'] = safe_box_token!
    const { url, credential } = await app.upload('', { isVault: true })
    // The seal is a header of the upload itself and not part of the credential, so it has to be
    // added for the repeated PUT.
    const headers = { ...credential, 'x-tos-server-side-encryption': 'kms' }
    const reuse = async () => [
      (await fetch(url, { method: 'PUT', body: '', headers })).status,
      await status(url, headers),
    ]
    expect(await reuse()).toEqual([200, 200])
    await moveClock(3601)
    // One second past the hour. Session and vault run for two, so it's the age of the credential
    // alone that ends both writing and reading.
    expect(await reuse()).toEqual([403, 403])
    await moveClock(0)
  })
})
