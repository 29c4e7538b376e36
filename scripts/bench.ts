/** Measures the speeds to keep, on the test build with the processor slowed four times. */
import { spawnSync } from 'node:child_process'
import { gzipSync } from 'node:zlib'
import type { CDPSession, Page } from 'playwright-core'
import { App } from '../backend/test-services'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from '../tests/world'
import { ensureChromium } from './chromium.mjs'

const CPU_SLOWDOWN = 4
const MOMENTS = 1000
const KEY_DAYS = 10_000
const PAGES = 50
const HOME = 'pages/home/index'

ensureChromium()
spawnSync('npx', ['--no-install', 'vite', 'build', '--mode', 'test'], { shell: process.platform === 'win32' })
const world = await startWorld()

function printResult(name: string, value: number, limit: number, unit: string): void {
  console.log(`${value <= limit ? '✓' : '✗'} ${name}: ${Math.round(value)} ${unit} (at most ${limit})`)
}

const median = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)]!

/** Opens a phone with a signed-in user, no lock and very many moments. */
async function openHome(): Promise<Page> {
  const phone = await world.openPhone(BIOMETRICS_PASS)
  // The compiler adds a helper to inner functions, which the page doesn't have.
  await phone.addInitScript('globalThis.__name = (value) => value')
  await phone.addInitScript(watchStart)
  await signIn(phone, '13800000002')
  await onPage(phone, HOME).waitFor()
  const { moments, accounts } = world.backend.state
  const owner = accounts.find((account) => account.phone === '13800000002')!.id
  const own = moments.filter((moment) => moment.owner === owner)
  for (let count = 0; count < MOMENTS; count++) {
    const model = own[count % own.length]!
    moments.add({ ...model, id: `bench-${count}`, moment_time: model.moment_time - 3600 * count })
  }
  await control(phone, 'raise', 'store', { key: 'varnel:settings:background_auth_enabled', value: 'false' })
  await phone.waitForTimeout(3000)
  return phone
}

/** Time to load the first page of key days. */
async function measureKeyDays(): Promise<number> {
  const { apiOrigin, state } = world.backend
  const app = await new App(apiOrigin).signIn('13800000001')
  const model = state.keyDays.filter(({ recurrent }) => recurrent)
  for (let count = 0; count < KEY_DAYS; count++)
    state.keyDays.add({ ...model[count % model.length]!, id: `bench-${count}` })
  const times: number[] = []
  for (let count = 0; count < 5; count++) {
    const start = performance.now()
    await app.ask('key_days/list', { is_private: 0 })
    times.push(performance.now() - start)
  }
  return median(times)
}

/** Stores when the first moment is visible. Asking from outside would slow the phone down. */
const watchStart = `new MutationObserver((_, observer) => {
  if (!document.querySelector('[data-route="${HOME}"] .row')) return
  observer.disconnect()
  requestAnimationFrame(() => setTimeout(() => (globalThis.usableAt = performance.now())))
}).observe(document, { subtree: true, childList: true })`

async function measureStart(phone: Page): Promise<number> {
  await phone.reload()
  await phone.waitForTimeout(3000)
  return phone.evaluate(() => (globalThis as unknown as { usableAt: number }).usableAt)
}

/** Time from opening a page to its first frame. */
const measurePush = (phone: Page, url: string) =>
  phone.evaluate(async (url) => {
    const { controls } = globalThis as unknown as {
      controls: { raise: (name: string, url?: string) => void }
    }
    const frame = () => new Promise(requestAnimationFrame)
    const count = () => document.querySelectorAll('.page').length
    const [before, start] = [count(), performance.now()]
    controls.raise('openPage', url)
    while (count() === before) await frame()
    await frame()
    const took = performance.now() - start
    await new Promise((resolve) => setTimeout(resolve, 500))
    controls.raise('pressBack')
    while (count() > before) await frame()
    return took
  }, url)

/** The longest frame in which the list scrolls. Other frames may wait for this script. */
async function measureScroll(phone: Page, devtools: CDPSession, yDistance: number): Promise<number> {
  await phone.evaluate(() => {
    const list = document.querySelector('.list')!
    const frames = { longest: 0 }
    Object.assign(globalThis, { frames })
    let [last, offset] = [performance.now(), list.scrollTop]
    const tick = (now: number) => {
      if (list.scrollTop !== offset) frames.longest = Math.max(frames.longest, now - last)
      ;[last, offset] = [now, list.scrollTop]
      requestAnimationFrame(tick)
    }
    requestAnimationFrame(tick)
  })
  // Use a wheel, because simulated fingers don't scroll in a browser without a window.
  const turn = { x: 195, y: 500, yDistance, speed: 4000, gestureSourceType: 'mouse' } as const
  await devtools.send('Input.synthesizeScrollGesture', turn)
  const longest = await phone.evaluate(
    () => (globalThis as unknown as { frames: { longest: number } }).frames.longest,
  )
  return longest || Infinity
}

async function measureHeap(devtools: CDPSession): Promise<number> {
  await devtools.send('HeapProfiler.collectGarbage')
  const { metrics } = await devtools.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === 'JSHeapUsedSize')!.value / 1024 / 1024
}

/** Size of the scripts that load before anything shows, compressed as by a server. */
async function measureDownload(): Promise<number> {
  const phone = await world.openPhone({}, 'new')
  await phone.getByText('同意并继续', { exact: true }).waitFor()
  const scripts = await phone.evaluate(async () => {
    const entries = performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('.js'))
    return Promise.all(entries.map(async ({ name }) => (await fetch(name)).text()))
  })
  await phone.context().close()
  return scripts.reduce((sum, script) => sum + gzipSync(script).length, 0) / 1024
}

try {
  printResult('first script download', await measureDownload(), 250, 'KB')
  printResult(`first page of ${KEY_DAYS} key days`, await measureKeyDays(), 50, 'ms')
  const phone = await openHome()
  const devtools = await phone.context().newCDPSession(phone)
  await devtools.send('Performance.enable')
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })

  const starts: number[] = []
  for (let count = 0; count < 3; count++) starts.push(await measureStart(phone))
  printResult('home page usable after a warm start', median(starts), 1000, 'ms')

  const pushes: number[] = []
  for (let count = 0; count < 5; count++)
    pushes.push(await measurePush(phone, '/pages/user/settings/password'))
  printResult('a page painted after its tap', median(pushes), 100, 'ms')

  const frames: number[] = []
  for (const distance of [-40_000, -40_000, 30_000])
    frames.push(await measureScroll(phone, devtools, distance))
  printResult(`longest frame while ${MOMENTS} moments scroll`, median(frames), 50, 'ms')

  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  const before = await measureHeap(devtools)
  for (let count = 0; count < PAGES; count++) await measurePush(phone, '/pages/user/settings/password')
  printResult(`memory kept after ${PAGES} pages`, (await measureHeap(devtools)) - before, 1, 'MB')
} finally {
  await world.end()
}
