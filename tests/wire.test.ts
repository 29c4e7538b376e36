import type { Page, Request } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { LogEntry } from '../backend/records/controls'
import { App } from '../backend/test-services'
import { choosePassword, control, enterPassword, signIn, startWorld, WITHOUT_BIOMETRICS } from './world'

const NUMBER = '13900000007'
const PASSWORD = '246810'
const SIGNED_OUT = '登录已失效，请重新登录'
const HOME_CALLS = ['home_page', 'moment/notifications/unread/count', 'check/update']
const ENVELOPE = 'ciphertext,ephem_pub,nonce,salt,v'

const world = await startWorld()
let phone: Page
/** Calls to the backend with the fields of their bodies, and all other text that can be read without a key. */
const calls: { path: string; fields: string }[] = []
const readable: string[] = []

function recordRequest(request: Request): void {
  const body = request.postData() ?? ''
  const [, path] = request.url().split('/varnel/v1/')
  if (path)
    calls.push({
      path,
      fields: Object.keys(JSON.parse(body || '{}') as object)
        .sort()
        .join(),
    })
  else readable.push(request.url(), body)
}

const log = () => world.order<LogEntry[]>('log')

/** Returns a function that lists the calls answered from now on with a code. */
async function watchCalls() {
  const before = (await log()).length
  return async (code = 200) =>
    (await log())
      .slice(before)
      .filter((call) => call.code === code)
      .map(({ path }) => path)
}

beforeAll(async () => {
  phone = await world.openPhone(WITHOUT_BIOMETRICS)
  phone.on('request', recordRequest)
  phone.on('console', (line) => readable.push(line.text()))
  await phone.reload()
})
afterAll(world.end)

test('from the first start to the home page only the request for the server key is unencrypted', async () => {
  const answered = await watchCalls()
  await signIn(phone, NUMBER)
  await choosePassword(phone, PASSWORD)
  await expect.poll(() => answered()).toEqual(expect.arrayContaining(HOME_CALLS))
  expect(calls.filter(({ fields }) => fields !== ENVELOPE)).toEqual([
    { path: 'server/public_key', fields: '' },
  ])
})

test('a page of another origin gets nothing from the services, even if they host it', async () => {
  const { apiOrigin, webOrigin } = world.backend
  const { headers } = await new App(apiOrigin).signIn('13800000002')
  const keyCalls = async () => (await log()).filter(({ path }) => path === 'server/public_key').length
  const answered = await keyCalls()
  const page = await phone.context().newPage()
  await page.goto(`${webOrigin}/terms.html`)
  const tries = await page.evaluate(
    async ([api, token]) => {
      const url = `${api}/varnel/v1/server/public_key`
      const send = (init: RequestInit) =>
        fetch(url, { method: 'POST', body: '{}', ...init }).then(
          (answer) => answer.text(),
          () => 'refused',
        )
      const socket = new WebSocket(
        `${api!.replace('http', 'ws')}/varnel/v1/ai/polish?token=${encodeURIComponent(token!)}`,
      )
      const opened = new Promise((resolve) => {
        socket.onopen = () => resolve('open')
        socket.onerror = () => resolve('refused')
      })
      const json = { 'Content-Type': 'application/json' }
      return [await send({ headers: json }), await send({}), await send({ mode: 'no-cors' }), await opened]
    },
    [apiOrigin, headers.authorization],
  )
  expect(tries).toEqual(['refused', 'refused', '', 'refused'])
  expect(await keyCalls()).toBe(answered)
  await page.close()
})

test('calls with an expired token share one refresh, and all get an answer', async () => {
  await world.order('session', { phone: NUMBER, do: 'expire' })
  await world.order('fault', { path: 'token/refresh', times: 0, hold: true })
  let answered = await watchCalls()
  await phone.reload()
  await expect.poll(() => answered()).toContain('token/refresh')

  // The app is closed while it waits for its new token: the next start still knows the user.
  answered = await watchCalls()
  await phone.reload()
  await enterPassword(phone, PASSWORD)
  await expect.poll(() => answered(401)).toEqual(expect.arrayContaining(HOME_CALLS))
  const refused = await answered(401)
  await world.order('clear', {})
  await expect.poll(() => answered()).toEqual(expect.arrayContaining(refused))
  expect((await answered()).filter((path) => path === 'token/refresh')).toHaveLength(1)
})

test('a refused refresh ends the session once, with one message', async () => {
  await world.order('session', { phone: NUMBER, do: 'revoke' })
  const answered = await watchCalls()
  await phone.reload()
  await phone.getByText(SIGNED_OUT).waitFor()
  await phone.waitForTimeout(1000)
  expect(await phone.locator('.page').count()).toBe(1)
  expect(await phone.getByText(SIGNED_OUT).count()).toBe(1)
  expect(await control(phone, 'records', 'toast')).toEqual([])
  expect((await answered(401)).filter((path) => path === 'token/refresh')).toHaveLength(1)
})

test('none of these requests and log lines contained a token or the password', async () => {
  const tokens = (await log()).flatMap(({ headers, body }) => [
    headers.authorization?.replace('Bearer ', ''),
    (body as { refresh_token?: string }).refresh_token,
  ])
  const secrets = new Set([PASSWORD, ...tokens.filter((token) => token !== undefined)])
  expect(secrets.size).toBeGreaterThan(4)
  for (const secret of secrets) expect(readable.join('\n')).not.toContain(secret)
})
