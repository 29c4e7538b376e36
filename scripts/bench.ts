/** Measures the speeds to keep, on the test build with the processor slowed four times. Fails if one is missed. */
import { spawnSync } from 'node:child_process'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { defaultFolderId } from '../backend/records/accounts'
import type { Owned, StoredKeyDay } from '../backend/records/records'
import { newId } from '../backend/records/secrets'
import type { Table } from '../backend/records/table'
import { App, draft } from '../backend/test-services'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from '../tests/world'
import { ensureChromium } from './browsers.mjs'
import * as measure from './measure'

const CPU_SLOWDOWN = 4
const ENTRIES = 1000
const KEY_DAYS = 10_000
const PAGES = 50
const PHOTOS = 9
const OWNER = '13800000001'
const PAGE = '/pages/user/settings/password'

const openTab = (name: string) => (phone: Page) => phone.locator('.tab-bar').getByText(name).click()
async function openVault(phone: Page): Promise<void> {
  await openTab('我的')(phone)
  await phone.getByText('去存储').click()
  await phone.getByLabel('六位数字密码').last().fill('135790')
}
const LISTS = [
  { name: 'moments', place: '.pane.moment', open: openTab('故事') },
  { name: 'key days', place: '.pane.keyDay', open: openTab('重要日子') },
  { name: 'stories', place: '.pane.story', open: openTab('发现') },
  { name: 'vault items', place: '[data-route="pages/vault/index"]', open: openVault },
]

ensureChromium()
const build = spawnSync('npx', ['--no-install', 'vite', 'build', '--mode', 'test'], {
  stdio: ['ignore', 'ignore', 'inherit'],
  shell: process.platform === 'win32',
})
if (build.status !== 0) process.exit(1)
const world = await startWorld()
const { state, apiOrigin } = world.backend

function printResult(name: string, value: number, limit: number, unit: string): void {
  const isKept = value <= limit
  if (!isKept) process.exitCode = 1
  console.log(`${isKept ? '✓' : '✗'} ${name}: ${Math.round(value)} ${unit} (at most ${limit})`)
}

/** The median of several measurements. */
async function printTime(name: string, limit: number, count: number, run: () => Promise<number>) {
  const times: number[] = []
  while (times.length < count) times.push(await run())
  printResult(name, times.sort((a, b) => a - b)[Math.floor(count / 2)]!, limit, 'ms')
}

/** Adds copies of the records that fit, mixed by their random ids. */
function addCopies<R extends Owned>(
  table: Table<R>,
  fits: (record: Readonly<R>) => unknown,
  count = ENTRIES,
) {
  const models = table.filter(fits)
  const [created_at, published_at, moment_time] = Array<number>(3).fill(1_700_000_000)
  for (let index = 0; index < count; index++)
    table.add({ ...models[index % models.length]!, id: newId(), created_at, published_at, moment_time })
}

/** Returns the id of a moment with photos as large as a phone's camera takes them. */
async function addPhotos(app: App): Promise<string> {
  const noise = { type: 'gaussian', mean: 128, sigma: 20 } as const
  const picture = sharp({ create: { width: 4000, height: 3000, channels: 3, background: '#fff', noise } })
  const photo = await picture.jpeg().toBuffer()
  const image_urls: string[] = []
  while (image_urls.length < PHOTOS) image_urls.push((await app.upload(photo)).url)
  return (await app.ask('moment/save', draft({ media: { image_urls, videos: [] } }))).id!
}

/** Opens a phone with a signed-in user and no lock. */
async function openHome(): Promise<Page> {
  const phone = await world.openPhone(BIOMETRICS_PASS)
  await phone.addInitScript(measure.prepare)
  await signIn(phone, OWNER)
  await onPage(phone, 'pages/home/index').waitFor()
  const settings = {
    'varnel:settings:background_auth_enabled': 'false',
    has_shown_keyday_private_guide_v3: '1',
  }
  for (const [key, value] of Object.entries(settings)) await control(phone, 'raise', 'store', { key, value })
  await phone.waitForTimeout(3000)
  return phone
}

try {
  const newPhone = await world.openPhone({}, 'new')
  printResult('first script download', await measure.measureDownload(newPhone), 100, 'KB')
  await newPhone.context().close()

  await world.order('notify', { notifications: [] })
  const app = await new App(apiOrigin).signIn(OWNER)
  const owner = state.accounts.find(({ phone }) => phone === OWNER)!.id
  const isOwn = (record: Owned) => record.owner === owner
  const isOwnKeyDay = (keyDay: StoredKeyDay) => isOwn(keyDay) && keyDay.recurrent
  addCopies(state.moments, isOwn)
  addCopies(state.moments, (moment) => moment.is_public && !isOwn(moment))
  addCopies(state.keyDays, isOwnKeyDay)
  addCopies(state.vaultItems, ({ folder }) => folder === defaultFolderId(owner))
  const momentId = await addPhotos(app)

  const phone = await openHome()
  const devtools = await phone.context().newCDPSession(phone)
  await devtools.send('Performance.enable')
  const slowDown = (rate: number) => devtools.send('Emulation.setCPUThrottlingRate', { rate })
  await slowDown(CPU_SLOWDOWN)
  await printTime('home page usable after a warm start', 600, 3, () => measure.measureStart(phone))

  const open = (url: string, selector = '.page:nth-child(2)', count = 1) =>
    measure.measureFrame(phone, ['openPage', url], selector, count)
  const goBack = () => measure.measureFrame(phone, ['pressBack'], '.page:not([inert]) > .home')
  const openAndLeave = async (...page: Parameters<typeof open>) => {
    const time = await open(...page)
    await goBack()
    return time
  }
  await printTime('a page painted after its tap', 50, 5, () => openAndLeave(PAGE))
  await printTime('the page below after going back', 50, 5, () => open(PAGE).then(goBack))
  const editor = `/pages/moment-editor/index?id=${momentId}`
  // Four frames: it has taken 50 to 65 ms since it was first measured.
  await printTime(`editor with ${PHOTOS} photos painted after its tap`, 67, 5, () => openAndLeave(editor))
  const photo = '.editor .tile .image:not(.is-loading)'
  await printTime(`its ${PHOTOS} photos shown`, 400, 5, () => openAndLeave(editor, photo, PHOTOS))

  for (const { name, place, open } of LISTS) {
    await slowDown(1)
    await open(phone)
    await measure.loadRows(phone, place, ENTRIES * 0.7)
    await slowDown(CPU_SLOWDOWN)
    await printTime(`longest frame while ${ENTRIES} ${name} scroll`, 34, 5, () =>
      measure.measureScroll(devtools, phone, place),
    )
  }

  await slowDown(1)
  await control(phone, 'raise', 'pressBack')
  await phone.waitForTimeout(1000)
  const before = await measure.measureHeap(devtools)
  for (let count = 0; count < PAGES; count++) await openAndLeave(PAGE)
  printResult(`memory kept after ${PAGES} pages`, (await measure.measureHeap(devtools)) - before, 1, 'MB')

  addCopies(state.keyDays, isOwnKeyDay, KEY_DAYS)
  const first = () => measure.timeOf(() => app.ask('key_days/list', { is_private: 0 }))
  await printTime(`first page of ${KEY_DAYS} key days`, 50, 5, first)
} finally {
  await world.end()
}
