import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { App, draft } from '../backend/bench'
import { onPage, signIn, startWorld, steer, UNLOCKED } from './world'

const HOME = 'pages/home/index'
const SETTINGS = 'pages/user/settings/password'

const world = await startWorld()
afterAll(world.end)

test('what was changed in the last moment before the phone died holds at the next start', async () => {
  let phone = await world.openPhone(UNLOCKED)
  await signIn(phone, '13800000002')
  await onPage(phone, HOME).waitFor()
  await steer(phone, 'raise', 'openPage', `/${SETTINGS}`)
  const lock = phone.getByRole('switch', { name: '启动应用密码' })
  await lock.waitFor()
  const die = await world.prepareDeath(phone)
  await lock.click()
  await die()

  phone = await world.openPhone()
  await onPage(phone, HOME).waitFor()
  expect(await phone.locator('.page').count()).toBe(1)
})

test('what the services have answered is there after they were killed', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'mivra-'))
  const port = 20_000 + (process.pid % 20_000)
  const start = async () => {
    const env = { ...process.env, BACKEND_PORT: String(port), BACKEND_DATA: folder }
    const services = spawn(process.execPath, ['--import', 'tsx', 'backend/main.ts'], { env })
    onTestFinished(() => void services.kill('SIGKILL'))
    await once(services.stdout, 'data')
    return services
  }
  /** Writes until nobody answers, and notes the photos whose moments were answered. */
  const write = async (app: App, answered: string[]) => {
    try {
      for (;;) {
        const { url } = await app.upload(`photo ${answered.length}`)
        await app.ask('moment/save', draft({ media: { image_urls: [url], videos: [] } }))
        answered.push(url)
      }
    } catch {
      // The services are dead.
    }
  }

  let services = await start()
  const phones = ['13900000001', '13900000002', '13900000003', '13900000004']
  const apps = await Promise.all(phones.map((phone) => new App(`http://localhost:${port}`).signIn(phone)))
  const answered: string[][] = apps.map(() => [])
  const writers = apps.map((app, index) => write(app, answered[index]!))
  await expect.poll(() => answered.flat().length, { timeout: 30_000 }).toBeGreaterThan(40)
  services.kill('SIGKILL')
  await Promise.all(writers)

  services = await start()
  for (const [index, app] of apps.entries()) {
    const { private_moments = [] } = await app.ask('search/story/keyword', { keyword: '' })
    const kept = private_moments.flatMap(({ media }) => media!.image_urls!)
    expect(kept).toEqual(expect.arrayContaining(answered[index]!))
    for (const [count, url] of answered[index]!.entries())
      expect(await (await fetch(url)).text()).toBe(`photo ${count}`)
  }
  services.kill()
  expect(await once(services, 'exit')).toEqual([0, null])
  await rm(folder, { recursive: true })
})
