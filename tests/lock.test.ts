/*
 * Walks the startup lock through leaving, returning, a reset, a restart, an interrupted sign-in
 * and a second window. One `phone` is signed in once and shared, so the order of the tests
 * matters: the reset replaces 135790 by 975310, which the restart test then types, and the window
 * test opens its second page in the same browser context. The interrupted sign-in gets a phone of
 * its own, because it must begin signed out. The lock is judged by the route on top of the page
 * stack after other pages were asked to open.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  choosePassword,
  control,
  enterPassword,
  onPage,
  signIn,
  startWorld,
  WITHOUT_BIOMETRICS,
} from './world'

const AUTH = 'pages/auth/index'
const HOME = 'pages/home/index'
const SETTINGS = 'pages/user/settings/password'
const RESET = 'pages/user/settings/reset-password'

const world = await startWorld()
let phone: Page

beforeAll(async () => {
  phone = await world.openPhone(WITHOUT_BIOMETRICS)
  await signIn(phone, '13800000002')
  await choosePassword(phone, '135790')
  await onPage(phone, HOME).waitFor()
  // Choosing the password counts as an unlock, so without this wait the first test's return would
  // fall into the 3 s and not be locked.
  await waitForLock()
})
afterAll(world.end)

/** After an unlock or a prompt, a return isn't locked for 3 s. */
const waitForLock = () => phone.waitForTimeout(3000)
/**
 * Pages are stacked in the DOM with the newest last, so the last one is what the user faces.
 */
const topPage = () => phone.locator('.page').last().getAttribute('data-route')

async function leaveAndReturn() {
  await control(phone, 'raise', 'hideApp')
  await control(phone, 'raise', 'showApp')
}

/** Opens pages while locked, also by a push message; returns the top route. */
async function tryToPassLock() {
  await control(phone, 'raise', 'openPage', `/${HOME}`)
  await control(phone, 'raise', 'push', {
    type: 'click',
    data: { custom: { action: 'navigate', params: { page: `/${SETTINGS}` } } },
  })
  // A page that slips past the lock needs a moment to appear. Read at once, the route could still
  // be the old one and hide the failure.
  await phone.waitForTimeout(600)
  return topPage()
}

test('nothing is drawn while the user is away, his return is locked, and nothing opens past the lock', async () => {
  await control(phone, 'raise', 'hideApp')
  // By default checkVisibility ignores opacity. With this option a page at opacity 0 counts as not
  // drawn as well.
  const isDrawn = (page: Element) => page.checkVisibility({ opacityProperty: true })
  expect(await onPage(phone, HOME).evaluate(isDrawn)).toBe(false)
  await control(phone, 'raise', 'showApp')
  await phone.getByRole('heading', { name: '输入启动密码' }).waitFor()
  await control(phone, 'raise', 'pressBack')
  expect(await tryToPassLock()).toBe(AUTH)

  // The back key doesn't change the lock. Typed digits are cleared when the user leaves the app.
  const typed = () => onPage(phone, AUTH).locator('input').inputValue()
  // Five of the six digits, so the password stays incomplete and the field keeps them for the
  // checks that follow.
  await enterPassword(phone, '13579')
  await control(phone, 'raise', 'pressBack')
  await phone.waitForTimeout(300)
  expect(await typed()).toBe('13579')
  await leaveAndReturn()
  expect(await typed()).toBe('')

  await enterPassword(phone, '135790')
  await phone.getByText('认证设置').waitFor()
})

test('a forgotten startup password is replaced by a code sent to the phone', async () => {
  // The previous test ended with an unlock, so its 3 s must pass before a return is locked again.
  await waitForLock()
  await leaveAndReturn()
  await phone.getByText('忘记密码/修改密码？').click()
  const reset = onPage(phone, RESET)
  await reset.getByText('获取验证码').click()
  await phone.getByText('验证码已发送').waitFor()
  // The user reads the code in another app and returns to the same page.
  await leaveAndReturn()
  expect(await tryToPassLock()).toBe(RESET)
  await reset.locator('input').fill('1234')
  await reset.getByText('下一步').click()
  await reset.getByPlaceholder('请输入6位数字新密码').fill('975310')
  await reset.getByPlaceholder('再次输入新密码').fill('975310')
  await reset.getByText('确认', { exact: true }).click()
  await reset.waitFor({ state: 'detached' })

  // The old password has to be refused first; otherwise a reset that changed nothing could go
  // unnoticed.
  await enterPassword(phone, '135790')
  await phone.getByText('启动密码错误').waitFor()
  await enterPassword(phone, '975310')
  await onPage(phone, AUTH).waitFor({ state: 'detached' })
})

test('after a restart the page that opened the settings is shown again, behind the lock', async () => {
  const store = (key: string, value: string) => control(phone, 'raise', 'store', { key, value })
  await store('varnel:startup:restore_url', `/${SETTINGS}`)
  await store('varnel:startup:restore_at', String(Date.now()))
  await phone.reload()
  await onPage(phone, AUTH).waitFor()
  // While the launch page is still in the stack, the top route may not be settled yet.
  await onPage(phone, 'pages/launch/index').waitFor({ state: 'detached' })
  expect(await tryToPassLock()).toBe(AUTH)
  await enterPassword(phone, '975310')
  await onPage(phone, SETTINGS).waitFor()
})

test('leaving the app during a sign-in leads to one unlock and then the home page', async () => {
  await world.order('notify', { notifications: [] })
  const other = await world.openPhone(WITHOUT_BIOMETRICS, 'other')
  await signIn(other, '13800000001')
  await control(other, 'raise', 'hideApp')
  await other.waitForTimeout(500)
  await control(other, 'raise', 'showApp')
  await choosePassword(other, '135790')
  await onPage(other, HOME).waitFor()
  await waitForLock()
  const routes = await other
    .locator('.page')
    .evaluateAll((pages) => pages.map(({ dataset }) => dataset.route))
  // Compares the whole stack, so a second lock page or a sign-in page left below the home page
  // fails too.
  expect(routes).toEqual([HOME])
})

test('only the newest of two windows runs, and the other one is locked when it is touched again', async () => {
  // Pages of one context share their storage, so this window starts signed in and meets the lock.
  const second = await phone.context().newPage()
  await second.goto(world.url)
  await onPage(second, AUTH).waitFor()
  await phone.getByText('轻触回到这里').click()
  await onPage(phone, AUTH).waitFor()
  await second.getByText('轻触回到这里').waitFor()
})
