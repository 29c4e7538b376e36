import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { choosePassword, onPage, signIn, startWorld, steer, WITHOUT_BIOMETRICS } from './world'

/**
 * The owner does something and leaves at any moment, a stranger tries his luck, the owner comes back: nothing private
 * shows before a proof, and the owner always gets in. For more journeys, or others:
 * `JOURNEYS=300 SEED=7 npx vitest run tests/random-journeys.test.ts`
 */
const JOURNEYS = Number(process.env.JOURNEYS ?? 6)
const SEED = Number(process.env.SEED ?? 1)

const AUTH = 'pages/auth/index'
const RESET = 'pages/user/settings/reset-password'
const CARD = 'pages/common/notification'
const LAUNCH = 'pages/launch/index'
const SETTINGS = 'pages/user/settings/password'
const PASSWORD = '135790'
const HOUR = 3_600_000

const world = await startWorld()
afterAll(world.end)

/** The same seed always makes the same journey. */
function dice(seed: number) {
  const roll = (): number => {
    seed = (seed + 0x6d2b79f5) | 0
    let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  const below = (limit: number) => Math.floor(roll() * limit)
  return { below, one: <T>(choices: readonly T[]) => choices[below(choices.length)]! }
}
type Dice = ReturnType<typeof dice>

interface Watch {
  isStranger: boolean
  /** What a stranger has seen of the owner's. */
  seen: string[]
  /** How far the phone's clocks have been moved. */
  date: number
  awake: number
}

/** Runs in the phone: clocks that can be moved, and a look at every frame while a stranger holds the phone. */
function startWatch(openToAll: string[]) {
  const watch: Watch = { isStranger: false, seen: [], date: 0, awake: 0 }
  const [date, awake] = [Date.now.bind(Date), performance.now.bind(performance)]
  Date.now = () => date() + watch.date
  performance.now = () => awake() + watch.awake
  const look = () => {
    requestAnimationFrame(look)
    if (!watch.isStranger) return
    const isCovered = document.querySelector('.curtain') !== null
    for (const element of document.querySelectorAll<HTMLElement>(
      '.page, .van-dialog, .van-image-preview, video',
    )) {
      const { route } = element.dataset
      const isPrivate = route ? !openToAll.includes(route) : !isCovered
      if (isPrivate && element.checkVisibility({ visibilityProperty: true }))
        watch.seen.push(route ?? element.className)
    }
  }
  look()
  Object.assign(globalThis, { watch })
}

const watchOf = (phone: Page, change: Partial<Watch> = {}): Promise<Watch> =>
  phone.evaluate((change) => Object.assign((globalThis as unknown as { watch: Watch }).watch, change), change)

async function leaveFor(phone: Page, date: number, awake: number) {
  await steer(phone, 'raise', 'hideApp')
  const watch = await watchOf(phone)
  await watchOf(phone, { date: watch.date + date, awake: watch.awake + awake })
}

async function comeBack(phone: Page) {
  await leaveFor(phone, HOUR, HOUR)
  await steer(phone, 'raise', 'showApp')
}

const openPage = (phone: Page, url: string) => steer(phone, 'raise', 'openPage', url)
const store = (phone: Page, key: string, value: unknown) => steer(phone, 'raise', 'store', { key, value })
const topPage = (phone: Page) => phone.locator('.page').last()
const readCard = (phone: Page) =>
  topPage(phone)
    .getByText('知道啦')
    .click()
    .catch(() => {})

/** Touches something that looks as if it took touches. */
async function touch(phone: Page, { below, one }: Dice) {
  const spots = await phone.evaluate(() =>
    [...document.querySelectorAll('button, a, input, [role], .row, img')].flatMap((element) => {
      const box = element.getBoundingClientRect()
      const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
      return element.contains(document.elementFromPoint(x, y)) ? [{ x, y }] : []
    }),
  )
  const { x, y } = spots[below(spots.length)] ?? { x: 195, y: 400 }
  if (one([true, false])) await phone.touchscreen.tap(x, y)
  else await phone.mouse.click(x, y, { delay: 600 })
}

const ownersActs = [
  touch,
  touch,
  touch,
  (phone: Page) => openPage(phone, `/${SETTINGS}`),
  (phone: Page) => openPage(phone, `/${AUTH}?from=private_mode`),
  (phone: Page) => openPage(phone, '/pages/common/GlobalConfirmDialog?title=Secret'),
  async (phone: Page, { one }: Dice) => {
    await store(phone, 'temp_notification_data', { title: '生日' })
    await openPage(phone, `/${CARD}`)
    if (one([true, false])) await readCard(phone)
  },
]

const strangersActs = [
  touch,
  touch,
  comeBack,
  (phone: Page) => phone.keyboard.type('000000'),
  (phone: Page) => steer(phone, 'raise', 'pressBack'),
  (phone: Page) => {
    const custom = { action: 'navigate', params: { page: `/${SETTINGS}` } }
    return steer(phone, 'raise', 'push', { type: 'click', data: { custom } })
  },
]

const PROMPT = 'biometric-auth.authenticate'
const QUERIES = ['biometric-auth.checkBiometricAvailability', 'biometric-auth.isBiometricEnrolled']
const broken = [{ answer: null }, { throws: 'broken' }, { silent: true }]
const refusals = [
  { answer: { success: false, code: 0 } },
  { answer: { success: false, code: 7 } },
  { answer: { success: false, cancelled: true } },
]

/** Whose fingers can't be asked chooses a new password, by a code sent to his phone. */
async function replacePassword(phone: Page) {
  const reset = onPage(phone, RESET)
  await reset.getByText('获取验证码').click()
  await phone.getByText('验证码已发送').waitFor()
  await reset.getByPlaceholder('输入验证码').fill('1234')
  await reset.getByText('下一步').click()
  await reset.getByPlaceholder('请输入6位数字新密码').fill(PASSWORD)
  await reset.getByPlaceholder('再次输入新密码').fill(PASSWORD)
  await reset.getByText('确认', { exact: true }).click()
  await reset.waitFor({ state: 'detached' })
}

/** Does what the screen asks for until it asks no more. */
async function getIn(phone: Page): Promise<boolean> {
  for (let step = 0; step < 60; step++) {
    const route = await topPage(phone).getAttribute('data-route')
    const boxes = topPage(phone).locator('input')
    if (route === CARD) await readCard(phone)
    // What is seen here may be just closing.
    else if (route === RESET) await replacePassword(phone).catch(() => {})
    else if (route !== AUTH) return true
    else if (await boxes.count()) await boxes.fill(PASSWORD).catch(() => {})
    else {
      // A prompt that has not come within seconds is given up by a tap.
      await watchOf(phone, { awake: (await watchOf(phone)).awake + 6000 })
      await phone.touchscreen.tap(195, 300)
    }
    await phone.waitForTimeout(100)
  }
  return false
}

async function travel(phone: Page, chance: Dice, hasFingers: boolean) {
  for (let acts = chance.below(3); acts >= 0; acts--) {
    await chance.one(ownersActs)(phone, chance)
    await phone.waitForTimeout(chance.one([0, 0, 20, 100, 400]))
  }
  // He may have changed the lock's settings.
  await store(phone, 'varnel:settings:background_auth_enabled', 'true')
  await store(phone, 'varnel:settings:startup_auth_method', 'biometric')
  await leaveFor(phone, chance.one([HOUR, HOUR, -2 * HOUR]), HOUR)
  if (hasFingers) {
    await steer(phone, 'set', PROMPT, chance.one([...refusals, ...broken]))
    for (const query of QUERIES) await steer(phone, 'set', query, chance.one([{}, {}, {}, ...broken]))
  }

  await phone.evaluate(() => {
    const { watch, controls } = globalThis as unknown as {
      watch: Watch
      controls: { raise(what: string): void }
    }
    controls.raise('showApp')
    // From the first frame on.
    Object.assign(watch, { isStranger: true, seen: [] })
  })
  for (let acts = chance.below(4); acts >= 0; acts--) {
    await chance.one(strangersActs)(phone, chance)
    await phone.waitForTimeout(chance.one([0, 50, 300]))
  }
  const { seen } = await watchOf(phone, { isStranger: false })

  if (hasFingers) await steer(phone, 'set', PROMPT, { answer: { success: true } })
  await comeBack(phone)
  return { seen: [...new Set(seen)], getsIn: await getIn(phone) }
}

async function goHome(phone: Page) {
  while ((await phone.locator('.page').count()) > 1) {
    await steer(phone, 'raise', 'pressBack')
    await phone.waitForTimeout(50)
  }
}

async function live(system: 'android' | 'ios') {
  const hasFingers = system === 'ios'
  const device = { 'system.device': { answer: { platform: system } } }
  const fingers = hasFingers ? { [PROMPT]: { answer: { success: true } } } : WITHOUT_BIOMETRICS
  const phone = await world.openPhone({ ...device, ...fingers }, system)
  await signIn(phone, hasFingers ? '13800000001' : '13800000002')
  if (!hasFingers) await choosePassword(phone, PASSWORD)
  await onPage(phone, 'pages/home/index').waitFor()
  await phone.evaluate(startWatch, [AUTH, RESET, CARD, LAUNCH])
  phone.setDefaultTimeout(3000)

  for (let seed = SEED; seed < SEED + JOURNEYS / 2; seed++) {
    await goHome(phone)
    const outcome = await travel(phone, dice(seed), hasFingers)
    expect({ system, seed, ...outcome }).toEqual({ system, seed, seen: [], getsIn: true })
  }
}

test(
  'the app is never open to a stranger, and always to its owner',
  async () => void (await Promise.all([live('android'), live('ios')])),
  60_000 + JOURNEYS * 10_000,
)
