import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { build } from 'vite'
import { afterAll, expect, test } from 'vitest'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from './world'

type UploadEnd = { taskId: string; state: string }

const PAGE = 'pages/user/settings/intro'
const PHONE = '13800000002'
const OUT_DIR = 'dist/test-uploads'

/** The app with `upload-page.vue` in place of one of its pages. */
await build({
  mode: 'test',
  logLevel: 'error',
  build: { outDir: OUT_DIR },
  plugins: [
    {
      name: 'upload-page',
      enforce: 'pre',
      load: (id) =>
        id.endsWith(`/src/${PAGE}.vue`)
          ? readFile(`${import.meta.dirname}/upload-page.vue`, 'utf8')
          : undefined,
    },
  ],
})
const world = await startWorld(OUT_DIR)
afterAll(world.end)

/** Noise doesn't get smaller as JPEG. */
async function photo(name: string, width: number) {
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
  const picture = sharp({ create: { width, height: width, channels: 3, background: '#fff', noise } })
  return { name, mimeType: 'image/png', buffer: await picture.png().toBuffer() }
}

async function openUploads(phone: Page): Promise<void> {
  await onPage(phone, 'pages/home/index').waitFor()
  await control(phone, 'raise', 'openPage', `/${PAGE}`)
  await phone.getByRole('button', { name: '选择' }).waitFor()
}

async function pick(phone: Page, files: Awaited<ReturnType<typeof photo>>[]): Promise<void> {
  const chooser = phone.waitForEvent('filechooser')
  await phone.getByRole('button', { name: '选择' }).click()
  await (await chooser).setFiles(files)
}

const states = (phone: Page) =>
  phone.locator('.upload').evaluateAll((uploads) => uploads.map(({ dataset }) => dataset.state))

/** The announced ends since the start of the app. */
async function ends(phone: Page): Promise<UploadEnd[]> {
  const events = (await control(phone, 'records', 'event')) as { name: string; detail: UploadEnd }[]
  return events.filter(({ name }) => name === 'tos-upload-task-terminal').map(({ detail }) => detail)
}

/** The same as texts, with the position of each file on the page. */
async function announced(phone: Page): Promise<string[]> {
  const ids = await phone.locator('.upload').evaluateAll((uploads) => uploads.map(({ id }) => id))
  return (await ends(phone)).map(({ taskId, state }) => `${ids.indexOf(taskId)} ${state}`).sort()
}

const stored = () => world.order<object[]>(`state?record=objects&phone=${PHONE}`)

test('photos that a lost connection and a dead phone broke off show as failed, and one tap sends them', async () => {
  let phone = await world.openPhone(BIOMETRICS_PASS)
  await signIn(phone, PHONE)
  await openUploads(phone)
  const before = (await stored()).length
  const kill = await world.prepareKill(phone)
  const network = await phone.context().newCDPSession(phone)
  const slow = { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: 300_000 }
  await network.send('Network.emulateNetworkConditions', slow)

  await pick(phone, await Promise.all([photo('a.png', 100), photo('b.png', 1500), photo('c.png', 1500)]))
  await expect.poll(() => announced(phone)).toEqual(['0 success'])
  await phone.context().setOffline(true)
  await kill()

  phone = await world.openPhone(BIOMETRICS_PASS)
  // The app finds out by itself, before any page asks.
  await expect.poll(() => ends(phone), { timeout: 10_000 }).toHaveLength(2)
  await openUploads(phone)
  await expect.poll(() => states(phone)).toEqual(['success', 'error', 'error'])
  expect(await announced(phone)).toEqual(['1 error', '2 error'])
  await phone.getByRole('button', { name: '重试' }).click()
  await expect.poll(() => states(phone)).toEqual(['success', 'success', 'success'])
  await phone.waitForTimeout(1000)
  expect(await announced(phone)).toEqual(['1 error', '1 success', '2 error', '2 success'])
  expect(await stored()).toHaveLength(before + 3)
})
