import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { choosePassword, control, onPage, signIn, startWorld, WITHOUT_BIOMETRICS } from './world'

/**
 * The user does something and leaves the app at any moment, a stranger tries to get in, then the user returns.
 * Nothing private may show before the app is unlocked, and the user must always get in. For more or other journeys:
 * `JOURNEYS=300 SEED=7 npx vitest run tests/random-journeys.test.ts`
 */
const JOURNEYS = Number(process.env.JOURNEYS ?? 6)
const SEED = Number(process.env.SEED ?? 1)

const AUTH = 'pages/auth/index'
const RESET = 'pages/user/settings/reset-password'
const CARD = 'pages/common/notification'
const LAUNCH = 'pages/launch/index'
const SETTINGS = 'pages/user/settings/password'
const NOTIFICATIONS = 'pages/user/settings/notification'
const PASSWORD = '135790'
const HOUR = 3_600_000
/** Longer than the time after an unlock or a prompt in which a return isn't locked. */
const SHORT = 2000

const world = await startWorld()
afterAll(world.end)

/** Random choices. The same seed always makes the same journey. */
function createRandom(seed: number) {
  const next = (): number => {
    seed = (seed + 0x6d2b79f5) | 0
    let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  const numberBelow = (limit: number) => Math.floor(next() * limit)
  return { numberBelow, choose: <T>(choices: readonly T[]) => choices[numberBelow(choices.length)]! }
}
type Random = ReturnType<typeof createRandom>

interface Watch {
  isStranger: boolean
  /** Private things that were visible to the stranger. */
  seen: string[]
  /** How far the phone's two clocks were moved, in ms. */
  date: number
  awake: number
}

/** Runs on the phone: makes the clocks movable, and checks every frame while the stranger has the phone. */
function startWatch(publicPages: string[]) {
  const watch: Watch = { isStranger: false, seen: [], date: 0, awake: 0 }
  const [date, awake] = [Date.now.bind(Date), performance.now.bind(performance)]
  Date.now = () => date() + watch.date
  performance.now = () => awake() + watch.awake
  const checkFrame = () => {
    requestAnimationFrame(checkFrame)
    if (!watch.isStranger) return
    for (const element of document.querySelectorAll<HTMLElement>(
      '.page, .van-dialog, .van-image-preview, video',
    )) {
      const { route } = element.dataset
      const isPrivate = !route || !publicPages.includes(route)
      if (isPrivate && element.checkVisibility({ visibilityProperty: true }))
        watch.seen.push(route ?? element.className)
    }
  }
  checkFrame()
  Object.assign(globalThis, { watch })
}

const watchOf = (phone: Page, change: Partial<Watch> = {}): Promise<Watch> =>
  phone.evaluate((change) => Object.assign((globalThis as unknown as { watch: Watch }).watch, change), change)

async function leaveApp(phone: Page, date: number, awake: number) {
  await phone.evaluate((isShort) => {
    const { controls } = globalThis as unknown as { controls: { raise(what: string): void } }
    // For some minutes the return from a picker or the settings isn't locked. So the user leaves from the app itself.
    if (isShort) controls.raise('showApp')
    controls.raise('hideApp')
  }, awake === SHORT)
  const watch = await watchOf(phone)
  await watchOf(phone, { date: watch.date + date, awake: watch.awake + awake })
}

async function returnToApp(phone: Page) {
  await leaveApp(phone, HOUR, HOUR)
  await control(phone, 'raise', 'showApp')
}

const openPage = (phone: Page, url: string) => control(phone, 'raise', 'openPage', url)
const store = (phone: Page, key: string, value: unknown) => control(phone, 'raise', 'store', { key, value })
const topPage = (phone: Page) => phone.locator('.page').last()
const readCard = (phone: Page) =>
  topPage(phone)
    .getByText('知道啦')
    .click()
    .catch(() => {})

/** Taps or presses a random element that looks tappable. */
async function tapSomething(phone: Page, { numberBelow, choose }: Random) {
  const points = await phone.evaluate(() =>
    [...document.querySelectorAll('button, a, input, [role], .row, img')].flatMap((element) => {
      const box = element.getBoundingClientRect()
      const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
      return element.contains(document.elementFromPoint(x, y)) ? [{ x, y }] : []
    }),
  )
  const { x, y } = points[numberBelow(points.length)] ?? { x: 195, y: 400 }
  if (choose([true, false])) await phone.touchscreen.tap(x, y)
  else await phone.mouse.click(x, y, { delay: 600 })
}

/** Looks at the system's settings and returns at once. */
async function visitSystemSettings(phone: Page) {
  await openPage(phone, `/${NOTIFICATIONS}`)
  await onPage(phone, NOTIFICATIONS).getByRole('switch').click()
  await phone.getByText('去设置', { exact: true }).click()
  await phone.locator('.phone-screen').waitFor()
  await control(phone, 'raise', 'pressBack')
}

const userActions = [
  // Another page may have opened above.
  (phone: Page) => visitSystemSettings(phone).catch(() => {}),
  tapSomething,
  tapSomething,
  tapSomething,
  (phone: Page) => openPage(phone, `/${SETTINGS}`),
  (phone: Page) => openPage(phone, `/${AUTH}?from=private_mode`),
  (phone: Page) => openPage(phone, '/pages/common/GlobalConfirmDialog?title=Secret'),
  async (phone: Page, { choose }: Random) => {
    await store(phone, 'temp_notification_data', { title: '生日' })
    await openPage(phone, `/${CARD}`)
    if (choose([true, false])) await readCard(phone)
  },
]

const strangerActions = [
  tapSomething,
  tapSomething,
  returnToApp,
  (phone: Page) => phone.keyboard.type('000000'),
  (phone: Page) => control(phone, 'raise', 'pressBack'),
  (phone: Page) => {
    const custom = { action: 'navigate', params: { page: `/${SETTINGS}` } }
    return control(phone, 'raise', 'push', { type: 'click', data: { custom } })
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

/** Chooses a new password with an SMS code, as is needed when biometrics don't work. */
async function replacePassword(phone: Page) {
  // The user may have left such a page below the lock.
  const reset = onPage(phone, RESET).last()
  await reset.getByText('获取验证码').click()
  await phone.getByText('验证码已发送').waitFor()
  await reset.getByPlaceholder('输入验证码').fill('1234')
  await reset.getByText('下一步').click()
  await reset.getByPlaceholder('请输入6位数字新密码').fill(PASSWORD)
  await reset.getByPlaceholder('再次输入新密码').fill(PASSWORD)
  await reset.getByText('确认', { exact: true }).click()
  await reset.waitFor({ state: 'detached' })
}

/** Does what the screen asks until the app is unlocked. */
async function getIn(phone: Page): Promise<boolean> {
  for (let step = 0; step < 60; step++) {
    const route = await topPage(phone).getAttribute('data-route')
    const boxes = topPage(phone).locator('input')
    if (route === CARD) await readCard(phone)
    // The page may be closing.
    else if (route === RESET) await replacePassword(phone).catch(() => {})
    else if (route !== AUTH) {
      // Otherwise the lock's page is about to open.
      if ((await phone.locator('.is-locked').count()) === 0) return true
    } else if (await boxes.count()) await boxes.fill(PASSWORD).catch(() => {})
    else {
      // If no prompt appears within seconds, a tap cancels it.
      await watchOf(phone, { awake: (await watchOf(phone)).awake + 6000 })
      await phone.touchscreen.tap(195, 300)
    }
    await phone.waitForTimeout(100)
  }
  return false
}

async function runJourney(phone: Page, random: Random, hasBiometrics: boolean) {
  for (let actions = random.numberBelow(3); actions >= 0; actions--) {
    await random.choose(userActions)(phone, random)
    await phone.waitForTimeout(random.choose([0, 0, 20, 100, 400]))
  }
  // The user may have changed the lock's settings.
  await store(phone, 'varnel:settings:background_auth_enabled', 'true')
  await store(phone, 'varnel:settings:startup_auth_method', random.choose(['biometric', 'password']))
  const [date, awake] = random.choose([
    [HOUR, HOUR],
    [-2 * HOUR, HOUR],
    [SHORT, SHORT],
  ] as const)
  await leaveApp(phone, date, awake)
  if (hasBiometrics) {
    await control(phone, 'set', PROMPT, random.choose([...refusals, ...broken]))
    for (const query of QUERIES) await control(phone, 'set', query, random.choose([{}, {}, {}, ...broken]))
  }

  await phone.evaluate(() => {
    const { watch, controls } = globalThis as unknown as {
      watch: Watch
      controls: { raise(what: string): void }
    }
    controls.raise('showApp')
    // Check from the first frame on.
    Object.assign(watch, { isStranger: true, seen: [] })
  })
  for (let actions = random.numberBelow(4); actions >= 0; actions--) {
    await random.choose(strangerActions)(phone, random)
    await phone.waitForTimeout(random.choose([0, 50, 300]))
  }
  const { seen } = await watchOf(phone, { isStranger: false })

  if (hasBiometrics) await control(phone, 'set', PROMPT, { answer: { success: true } })
  await returnToApp(phone)
  return { seen: [...new Set(seen)], getsIn: await getIn(phone) }
}

async function goHome(phone: Page) {
  for (let steps = 0; (await phone.locator('.page').count()) > 1; steps++) {
    expect(steps, 'steps on the way home').toBeLessThan(200)
    await control(phone, 'raise', 'pressBack')
    await phone.waitForTimeout(50)
  }
}

async function runJourneys(system: 'android' | 'ios') {
  const hasBiometrics = system === 'ios'
  const device = { 'system.device': { answer: { platform: system } } }
  const biometrics = hasBiometrics ? { [PROMPT]: { answer: { success: true } } } : WITHOUT_BIOMETRICS
  const phone = await world.openPhone({ ...device, ...biometrics }, system)
  await signIn(phone, hasBiometrics ? '13800000001' : '13800000002')
  if (!hasBiometrics) await choosePassword(phone, PASSWORD)
  await onPage(phone, 'pages/home/index').waitFor()
  await phone.evaluate(startWatch, [AUTH, RESET, CARD, LAUNCH])
  phone.setDefaultTimeout(3000)

  for (let seed = SEED; seed < SEED + JOURNEYS / 2; seed++) {
    await goHome(phone)
    const outcome = await runJourney(phone, createRandom(seed), hasBiometrics)
    expect({ system, seed, ...outcome }).toEqual({ system, seed, seen: [], getsIn: true })
  }
}

test(
  'a stranger never gets in, the user always does',
  async () => void (await Promise.all([runJourneys('android'), runJourneys('ios')])),
  60_000 + JOURNEYS * 10_000,
)
