import type { Page, Request } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { LogEntry } from '../backend/orders'
import { onPage, signIn, startWorld, steer } from './world'

const AUTH = 'pages/auth/index'
const HOME = 'pages/home/index'
const NUMBER = '13900000007'
const PASSWORD = '246810'
const ENVELOPE = ['ciphertext', 'ephem_pub', 'nonce', 'salt', 'v']

let world: Awaited<ReturnType<typeof startWorld>>
let phone: Page
/** Calls with the fields of their bodies, and everything that can be read without a key. */
const calls: { path: string; fields: string[] }[] = []
const readable: string[] = []

function listen(request: Request): void {
  const body = request.postData() ?? ''
  const [, path] = request.url().split('/varnel/v1/')
  if (path) calls.push({ path, fields: Object.keys(JSON.parse(body || '{}') as object).sort() })
  else readable.push(request.url(), body)
}

const log = () => world.order<LogEntry[]>('log')
const withoutBiometrics = () => steer(phone, 'set', 'biometrics.support', { answer: [] })

beforeAll(async () => {
  world = await startWorld()
  phone = await world.openPhone()
  phone.on('request', listen)
  phone.on('console', (line) => readable.push(line.text()))
  await withoutBiometrics()
  await signIn(phone, NUMBER)
  for (const hint of ['请设置6位数字启动密码', '请再次输入以确认']) {
    await phone.getByText(hint).waitFor()
    await onPage(phone, AUTH).locator('input').fill(PASSWORD)
  }
  await onPage(phone, HOME).waitFor()
})
afterAll(() => world.end())

test('calls that meet an expired token share one refresh, and all are answered', async () => {
  await world.order('session', { phone: NUMBER, do: 'expire' })
  await world.order('fault', { path: 'token/refresh', times: 1, hold: true })
  const before = (await log()).length
  const paths = async (code: number) =>
    (await log())
      .slice(before)
      .filter((call) => call.code === code)
      .map(({ path }) => path)

  await phone.reload()
  await withoutBiometrics()
  await onPage(phone, AUTH).locator('input').fill(PASSWORD)
  await expect.poll(() => paths(401)).toContain('home_page')
  const refused = await paths(401)
  expect(refused.length).toBeGreaterThan(2)
  await world.order('release', {})
  await expect.poll(async () => (await paths(200)).slice(-refused.length).sort()).toEqual(refused.sort())
  expect((await paths(200)).filter((path) => path === 'token/refresh')).toHaveLength(1)
})

test('a refresh that the service refuses ends the session once, with one message', async () => {
  await world.order('session', { phone: NUMBER, do: 'revoke' })
  const before = (await log()).length
  await phone.reload()
  await phone.getByText('登录已失效，请重新登录').waitFor()
  await phone.waitForTimeout(1000)
  expect(await phone.getByText('登录已失效，请重新登录').count()).toBe(1)
  expect(await phone.locator('.page').count()).toBe(1)
  expect(await steer(phone, 'records', 'toast')).toEqual([])
  const told = (await log()).slice(before)
  expect(told.filter(({ path }) => path === 'token/refresh')).toHaveLength(1)
})

test('whoever listens on the road or reads the log learns no secret', async () => {
  const inClear = calls.filter(({ fields }) => fields.join() !== ENVELOPE.join())
  expect(inClear).toEqual([{ path: 'server/public_key', fields: [] }])
  const told = await log()
  const tokens = told.flatMap(({ headers, body }) => [
    headers.authorization?.replace('Bearer ', ''),
    (body as unknown as { refresh_token?: string }).refresh_token,
  ])
  const secrets = new Set(tokens.filter((token) => token !== undefined))
  expect(secrets.size).toBeGreaterThan(3)
  for (const secret of [...secrets, PASSWORD]) expect(readable.join('\n')).not.toContain(secret)
})
