import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Locator, type Page } from 'playwright-core'
import { preview } from 'vite'
import type { ControlRequests } from '../backend/server/controls'
import { startBackend } from '../backend/start'
import { findChromium } from '../scripts/browsers.mjs'
import { servedSettings } from '../scripts/served-settings'

type Controls = typeof import('../src/kit/controls').controls
type Behaviours = Record<string, Parameters<Controls['set']>[1]>

/** No biometrics: the lock asks for the password. */
export const WITHOUT_BIOMETRICS: Behaviours = { 'biometrics.support': { answer: [] } }
/** Biometrics always succeed. */
export const BIOMETRICS_PASS: Behaviours = { 'biometrics.authenticate': { answer: null } }

/** Calls `window.controls` on the phone: `control(phone, 'raise', 'hideApp')`. */
export const control = <Method extends keyof Controls>(
  phone: Page,
  method: Method,
  ...details: Parameters<Controls[Method]>
) =>
  phone.evaluate(
    ([method, details]) => {
      const { controls } = globalThis as unknown as {
        controls: Record<string, (...details: unknown[]) => unknown>
      }
      return controls[method]!(...details)
    },
    [method, details] as const,
  )

export const onPage = (phone: Page, route: string) => phone.locator(`.page[data-route="${route}"]`)

export const CLIP = {
  name: 'clip.mp4',
  mimeType: 'video/mp4',
  buffer: await readFile('backend/seed/clip.mp4'),
}

/** Signs in by SMS, from the first start to the lock. */
export async function signIn(phone: Page, number: string): Promise<void> {
  await phone.getByText('同意并继续', { exact: true }).click()
  await signInBySms(phone, number)
}

/** The same after a sign-out. */
export async function signInAgain(phone: Page, number: string): Promise<void> {
  await phone.getByText('进入Mivra').click()
  await signInBySms(phone, number)
}

async function signInBySms(phone: Page, number: string): Promise<void> {
  await phone.getByText('其他手机号登录').click()
  await onPage(phone, 'pages/login/phone').locator('input').first().fill(number)
  await phone.getByText('获取验证码').click()
  await phone.getByText('同意并登录').click()
  await onPage(phone, 'pages/login/code').locator('input').fill('1234')
}

/** Opens the menu of a long press and taps one of its rows. */
export async function chooseFromMenu(pressed: Locator, text: string): Promise<void> {
  const phone = pressed.page()
  const row = phone.getByRole('dialog').getByText(text, { exact: true })
  await pressed.hover()
  await phone.mouse.down()
  await row.waitFor()
  await phone.mouse.up()
  await row.click()
}

/** Types the password on the lock page. */
export const enterPassword = (phone: Page, digits: string) =>
  onPage(phone, 'pages/auth/index').locator('input').fill(digits)

/** Sets a startup password after the first sign-in on a phone without biometrics. */
export async function choosePassword(phone: Page, digits: string): Promise<void> {
  for (const hint of ['请设置6位数字启动密码', '请再次输入以确认']) {
    await phone.getByText(hint).waitFor()
    await enterPassword(phone, digits)
  }
}

/** Reading a table waits for the writes that have begun before. A busy disk takes long for them. */
const waitForWrites = () =>
  new Promise<void>((resolve, reject) => {
    const opening = indexedDB.open('mivra')
    opening.onerror = reject
    opening.onsuccess = () => {
      const reading = opening.result.transaction('values').objectStore('values').count()
      reading.onerror = reject
      reading.onsuccess = () => resolve()
    }
  })

/**
 * Starts the built app and its services. Opens any number of phones, each with its own storage that survives a
 * restart.
 */
export async function startWorld() {
  const folder = await mkdtemp(join(tmpdir(), 'mivra-'))
  const services = await startBackend({ port: 0, dataFolder: join(folder, 'services'), controls: true })
  const app = await preview({
    configFile: false,
    logLevel: 'error',
    build: { outDir: 'dist/test' },
    preview: { port: 0, host: 'localhost' },
    plugins: [servedSettings(String(services.port))],
  })
  const url = app.resolvedUrls!.local[0]!
  const phones = new Set<BrowserContext>()

  /** The same name opens the same phone again. `behaviours` apply from the start of the app. */
  async function openPhone(behaviours: Behaviours = {}, name = 'phone'): Promise<Page> {
    const context = await chromium.launchPersistentContext(join(folder, name), {
      executablePath: findChromium(),
      viewport: { width: 390, height: 844 },
      deviceScaleFactor: 2,
      hasTouch: true,
      locale: 'zh-CN',
      permissions: ['notifications'],
      args: ['--disable-background-networking', '--disable-component-update', '--no-first-run'],
    })
    await context.addInitScript(`globalThis.behaviours = ${JSON.stringify(behaviours)}`)
    phones.add(context)
    context.once('close', () => phones.delete(context))
    const page = context.pages()[0] ?? (await context.newPage())
    await page.goto(url)
    return page
  }

  /** Without network a phone still has the app's own files. */
  async function cutNetwork(phone: Page, isCut: boolean): Promise<void> {
    const context = phone.context()
    if (isCut)
      await context.route(`${url}assets/**`, (route) =>
        route.fulfill({ path: `dist/test${new URL(route.request().url()).pathname}` }),
      )
    await context.setOffline(isCut)
  }

  /** Whether one of a closed phone's files contains these bytes. */
  async function isOnPhone(bytes: Buffer, name = 'phone'): Promise<boolean> {
    const entries = await readdir(join(folder, name), { recursive: true, withFileTypes: true })
    for (const entry of entries)
      if (entry.isFile() && (await readFile(join(entry.parentPath, entry.name))).includes(bytes)) return true
    return false
  }

  /** Returns a function that kills the browser, like an empty battery, once the disk has what the app has written. */
  async function prepareKill(phone: Page): Promise<() => Promise<void>> {
    const context = phone.context()
    const devtools = await context.browser()!.newBrowserCDPSession()
    const { processInfo } = await devtools.send('SystemInfo.getProcessInfo')
    const { id } = processInfo.find(({ type }) => type === 'browser')!
    return async () => {
      await phone.evaluate(waitForWrites)
      const isOver = context.waitForEvent('close')
      process.kill(id, 'SIGKILL')
      await isOver
    }
  }

  /** Has the services do what a test wants: faults, expired sessions, another clock. */
  function order<Name extends keyof ControlRequests>(
    name: Name,
    request: ControlRequests[Name],
  ): Promise<unknown>
  /** Reads their "log", their "outbox" or, with a query, their "state". */
  function order<T>(name: string): Promise<T>
  async function order(path: string, body?: object): Promise<unknown> {
    const response = await fetch(`${services.backend.apiOrigin}/stand-in/${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'Content-Type': 'application/json' },
      body: body && JSON.stringify(body),
    })
    if (!response.ok) throw new Error(`${path}: ${response.status} ${await response.text()}`)
    return response.json()
  }

  async function end() {
    await Promise.all([...phones].map((phone) => phone.close()))
    await Promise.all([app.close(), services.close()])
    await rm(folder, { recursive: true, force: true, maxRetries: 3 })
  }

  return { openPhone, cutNetwork, isOnPhone, prepareKill, order, end, url, backend: services.backend }
}
