import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { choosePassword, enterPassword, onPage, signIn, startWorld, steer, WITHOUT_BIOMETRICS } from './world'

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
  await graceIsOver()
})
afterAll(world.end)

/** Unlocking and the question for notifications each excuse a return for a moment. */
const graceIsOver = () => phone.waitForTimeout(3000)
const topPage = () => phone.locator('.page').last().getAttribute('data-route')

async function leaveAndReturn() {
  await steer(phone, 'raise', 'hideApp')
  await steer(phone, 'raise', 'showApp')
}

/** What somebody who has found the phone can try: answers where it has led him. */
async function goPastTheLock() {
  await steer(phone, 'raise', 'openPage', `/${HOME}`)
  await steer(phone, 'raise', 'push', {
    type: 'click',
    data: { custom: { action: 'navigate', params: { page: `/${SETTINGS}` } } },
  })
  await phone.waitForTimeout(600)
  return topPage()
}

test('a return is locked, and nothing leads past the lock', async () => {
  await leaveAndReturn()
  await phone.getByRole('heading', { name: '输入启动密码' }).waitFor()
  await steer(phone, 'raise', 'pressBack')
  expect(await goPastTheLock()).toBe(AUTH)

  // The back key leaves the lock as it is. What the owner typed before he left helps nobody.
  const typed = () => onPage(phone, AUTH).locator('input').inputValue()
  await enterPassword(phone, '13579')
  await steer(phone, 'raise', 'pressBack')
  await phone.waitForTimeout(300)
  expect(await typed()).toBe('13579')
  await leaveAndReturn()
  expect(await typed()).toBe('')

  await enterPassword(phone, '135790')
  await phone.getByText('认证设置').waitFor()
})

test('a forgotten startup password is replaced by a code sent to the phone', async () => {
  await graceIsOver()
  await leaveAndReturn()
  await phone.getByText('忘记密码/修改密码？').click()
  const reset = onPage(phone, RESET)
  await reset.getByText('获取验证码').click()
  await phone.getByText('验证码已发送').waitFor()
  // The owner reads the code in another app and comes back to where he was.
  await leaveAndReturn()
  expect(await goPastTheLock()).toBe(RESET)
  await reset.locator('input').fill('1234')
  await reset.getByText('下一步').click()
  await reset.getByPlaceholder('请输入6位数字新密码').fill('975310')
  await reset.getByPlaceholder('再次输入新密码').fill('975310')
  await reset.getByText('确认', { exact: true }).click()
  await reset.waitFor({ state: 'detached' })

  await enterPassword(phone, '135790')
  await phone.getByText('启动密码错误').waitFor()
  await enterPassword(phone, '975310')
  await onPage(phone, AUTH).waitFor({ state: 'detached' })
})

test('after a restart the page that sent the owner to the settings opens behind the lock', async () => {
  const store = (key: string, value: string) => steer(phone, 'raise', 'store', { key, value })
  await store('varnel:startup:restore_url', `/${SETTINGS}`)
  await store('varnel:startup:restore_at', String(Date.now()))
  await phone.reload()
  await onPage(phone, AUTH).waitFor()
  await onPage(phone, 'pages/launch/index').waitFor({ state: 'detached' })
  expect(await goPastTheLock()).toBe(AUTH)
  await enterPassword(phone, '975310')
  await onPage(phone, SETTINGS).waitFor()
})

test('who leaves while he is signed in proves himself once and lands at home', async () => {
  await world.order('notify', { notifications: [] })
  const other = await world.openPhone(WITHOUT_BIOMETRICS, 'other')
  await signIn(other, '13800000001')
  await steer(other, 'raise', 'hideApp')
  await other.waitForTimeout(500)
  await steer(other, 'raise', 'showApp')
  await choosePassword(other, '135790')
  await onPage(other, HOME).waitFor()
  await graceIsOver()
  const routes = await other
    .locator('.page')
    .evaluateAll((pages) => pages.map(({ dataset }) => dataset.route))
  expect(routes).toEqual([HOME])
})

test('of two windows only the last one runs, and the other asks for a proof when it is touched', async () => {
  const second = await phone.context().newPage()
  await second.goto(world.url)
  await onPage(second, AUTH).waitFor()
  await phone.getByText('轻触回到这里').click()
  await onPage(phone, AUTH).waitFor()
  await second.getByText('轻触回到这里').waitFor()
})
