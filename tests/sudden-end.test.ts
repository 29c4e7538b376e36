import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { ownFolder } from '../backend/records/own-folder'
import { App, draft } from '../backend/test-services'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from './world'

const HOME = 'pages/home/index'
const SETTINGS = 'pages/user/settings/password'

const world = await startWorld()
afterAll(world.end)

test('a change made just before the phone died is still there at the next start', async () => {
  let phone = await world.openPhone(BIOMETRICS_PASS)
  await signIn(phone, '13800000002')
  await onPage(phone, HOME).waitFor()
  await control(phone, 'raise', 'openPage', `/${SETTINGS}`)
  const lock = phone.getByRole('switch', { name: '启动应用密码' })
  await lock.waitFor()
  let kill = await world.prepareKill(phone)
  await lock.click()
  await kill()

  phone = await world.openPhone()
  await onPage(phone, HOME).waitFor()
  expect(await phone.locator('.page').count()).toBe(1)

  // Words typed just before the user left the app, which the phone then ends.
  const openEditor = async () => {
    await control(phone, 'raise', 'openPage', '/pages/moment-editor/index')
    return phone.getByPlaceholder('正文')
  }
  kill = await world.prepareKill(phone)
  await (await openEditor()).fill('车要开了')
  await control(phone, 'raise', 'hideApp')
  await kill()
  phone = await world.openPhone()
  await onPage(phone, HOME).waitFor()
  expect(await (await openEditor()).inputValue()).toBe('车要开了')
})

test('everything that the services have confirmed survives when they are killed', async () => {
  const parent = await mkdtemp(join(tmpdir(), 'mivra-'))
  const folder = join(parent, '5180')
  // Below those that the system gives away.
  const port = 20_000 + (process.pid % 12_000)
  const run = (port: number) => {
    const env = { ...process.env, BACKEND_PORT: String(port), BACKEND_DATA: folder }
    const services = spawn(process.execPath, ['--import', 'tsx', 'backend/main.ts'], { env })
    onTestFinished(() => void services.kill('SIGKILL'))
    return services
  }
  const start = async () => {
    const services = run(port)
    await once(services.stdout, 'data')
    return services
  }
  /** Saves moments until the services are dead, and notes the photos of the confirmed ones. */
  const write = async (app: App, confirmed: string[]) => {
    try {
      for (;;) {
        const { url } = await app.upload(`photo ${confirmed.length}`)
        await app.ask('moment/save', draft({ media: { image_urls: [url], videos: [] } }))
        confirmed.push(url)
      }
    } catch {
      // The services were killed.
    }
  }

  let services = await start()
  // Two on the same data would overwrite what the other has answered.
  const second = run(port + 1)
  const [refusal, [code]] = await Promise.all([text(second.stderr), once(second, 'exit')])
  expect([refusal, code]).toEqual([expect.stringContaining('set BACKEND_DATA'), 1])
  await expect(ownFolder(parent)).rejects.toThrow('set BACKEND_DATA')
  const phones = ['13900000001', '13900000002', '13900000003', '13900000004']
  const apps = await Promise.all(phones.map((phone) => new App(`http://localhost:${port}`).signIn(phone)))
  const confirmed: string[][] = apps.map(() => [])
  const writers = apps.map((app, index) => write(app, confirmed[index]!))
  await expect.poll(() => confirmed.flat().length, { timeout: 30_000 }).toBeGreaterThan(40)
  // Until it has gone, its data counts as in use.
  const end = once(services, 'exit')
  services.kill('SIGKILL')
  await Promise.all([end, ...writers])

  services = await start()
  for (const [index, app] of apps.entries()) {
    const { private_moments = [] } = await app.ask('search/story/keyword', { keyword: '' })
    const kept = private_moments.flatMap(({ media }) => media!.image_urls!)
    expect(kept).toEqual(expect.arrayContaining(confirmed[index]!))
    for (const [count, url] of confirmed[index]!.entries())
      expect(await (await fetch(url)).text()).toBe(`photo ${count}`)
  }
  services.kill()
  expect(await once(services, 'exit')).toEqual([0, null])
  await rm(parent, { recursive: true })
})
