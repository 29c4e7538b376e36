/** Measurements of a phone for `bench.ts`. Times are taken inside the page, because the way out takes time too. */
import { gzipSync } from 'node:zlib'
import type { CDPSession, Page } from 'playwright-core'

/** Run this on a phone before the app starts. */
export const prepare = `
  // The compiler adds this helper to inner functions.
  globalThis.__name = (value) => value
  globalThis.usableAt = new Promise((resolve) =>
    new MutationObserver((_, observer) => {
      if (!document.querySelector('.home .row')) return
      observer.disconnect()
      requestAnimationFrame(() => setTimeout(() => resolve(performance.now())))
    }).observe(document, { subtree: true, childList: true }),
  )`

/** Time from the start until the home page shows its first row. */
export async function measureStart(phone: Page): Promise<number> {
  await phone.reload()
  const time = await phone.evaluate(() => (globalThis as unknown as { usableAt: Promise<number> }).usableAt)
  await phone.waitForTimeout(3000)
  return time
}

/**
 * Time from an event of `controls` until a frame has shown so many matching elements; pictures among them are decoded.
 * Then lets the page rest.
 */
export const measureFrame = (phone: Page, event: string[], selector: string, count = 1) =>
  phone.evaluate(
    async ({ event, selector, count }) => {
      const { controls } = globalThis as unknown as { controls: { raise(...event: string[]): void } }
      const frame = () => new Promise(requestAnimationFrame)
      const start = performance.now()
      controls.raise(...event)
      while (document.querySelectorAll(selector).length < count) await frame()
      for (const element of document.querySelectorAll(selector))
        if (element instanceof HTMLImageElement) await element.decode()
      await frame()
      const time = performance.now() - start
      await new Promise((resolve) => setTimeout(resolve, 700))
      return time
    },
    { event, selector, count },
  )

/** Scrolls down until the list has loaded about so many rows. */
export const loadRows = (phone: Page, place: string, count: number) =>
  phone.waitForFunction(
    ({ place, count }) => {
      const list = document.querySelector(`${place} .list`)
      const rows = [...(list?.querySelectorAll('.row') ?? [])]
      if (!list || !rows.length) return false
      list.scrollTop = list.scrollHeight
      const rowHeight = rows.reduce((sum, row) => sum + row.clientHeight, 0) / rows.length
      return list.scrollHeight / rowHeight > count
    },
    { place, count },
    { timeout: 120_000 },
  )

/** The longest frame in which the list scrolls. Other frames may wait for the bench. */
export async function measureScroll(devtools: CDPSession, phone: Page, place: string): Promise<number> {
  const frames = await phone.evaluateHandle((place) => {
    const list = document.querySelector(`${place} .list`)!
    const frames = { longest: 0, isOver: false }
    let [last, offset] = [performance.now(), list.scrollTop]
    const tick = (now: number) => {
      if (list.scrollTop !== offset) frames.longest = Math.max(frames.longest, now - last)
      ;[last, offset] = [now, list.scrollTop]
      if (!frames.isOver) requestAnimationFrame(tick)
    }
    requestAnimationFrame(tick)
    return frames
  }, place)
  // Use a wheel, because simulated fingers don't scroll in a browser without a window.
  const turn = { x: 195, y: 500, yDistance: -5000, speed: 4000, gestureSourceType: 'mouse' } as const
  await devtools.send('Input.synthesizeScrollGesture', turn)
  return frames.evaluate((frames) => {
    frames.isOver = true
    return frames.longest || Infinity
  })
}

/** In MB. */
export async function measureHeap(devtools: CDPSession): Promise<number> {
  await devtools.send('HeapProfiler.collectGarbage')
  const { metrics } = await devtools.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === 'JSHeapUsedSize')!.value / 1024 / 1024
}

/** Size of the scripts that load before anything shows, compressed as by a server, in KB. */
export async function measureDownload(phone: Page): Promise<number> {
  await phone.getByText('同意并继续', { exact: true }).waitFor()
  const scripts = await phone.evaluate(async () => {
    const entries = performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('.js'))
    return Promise.all(entries.map(async ({ name }) => (await fetch(name)).text()))
  })
  return scripts.reduce((sum, script) => sum + gzipSync(script).length, 0) / 1024
}

export async function timeOf(run: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await run()
  return performance.now() - start
}
