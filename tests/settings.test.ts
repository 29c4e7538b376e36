import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { UPDATE_METHOD, UPDATE_TYPE } from '../contract/device'
import { BIOMETRICS_PASS, control, onPage, signIn, signInAgain, startWorld } from './world'

const HOME = 'pages/home/index'
const SETTINGS = 'pages/user/settings/index'
const CHANGE_PHONE = 'pages/user/settings/change-phone'
const BREAKFAST = '今天刚排到窗口'

const world = await startWorld()
afterAll(world.end)

const openPage = (phone: Page, route: string) => control(phone, 'raise', 'openPage', `/${route}`)
const button = (phone: Page, name: string) => phone.getByRole('button', { name, exact: true })

/** Lets the site's notification go first: it covers the top of the page. */
async function openHome(name: string, number = '13800000001') {
  await world.order('notify', { notifications: [] })
  const phone = await world.openPhone(BIOMETRICS_PASS, name)
  await signIn(phone, number)
  await onPage(phone, HOME).getByText(BREAKFAST).waitFor()
  return phone
}

test('a user changes her number, signs out, and finds her data again with the new number', async () => {
  let phone = await openHome('first')
  await openPage(phone, SETTINGS)
  await button(phone, '账号相关').click()
  await button(phone, '更换绑定手机号').click()
  const page = onPage(phone, CHANGE_PHONE)
  await page.getByText('获取验证码').click()
  await phone.getByText('验证码已发送').waitFor()
  await page.locator('input').fill('1234')
  await page.getByText('下一步').click()
  await page.getByPlaceholder('请输入新手机号').fill('13900000001')
  await page.getByText('获取验证码').click()
  await page.getByText('重新发送').waitFor()
  await page.getByPlaceholder('输入验证码').fill('1234')
  // The service agrees, but nobody hears of it.
  await world.order('fault', { path: 'account/phone/update/confirm', times: 0, cut: 'after' })
  await page.getByText('确认修改').click()
  await onPage(phone, 'pages/user/settings/security').getByText('13900000001').waitFor()
  await page.waitFor({ state: 'detached' })

  await control(phone, 'raise', 'pressBack')
  // The phone dies before the service has heard of it: the next start tells it.
  await phone.route('**/account/logout', () => {})
  const kill = await world.prepareKill(phone)
  await button(phone, '退出登录').click()
  await button(phone, '确认').click()
  await phone.getByText('正在退出...').waitFor()
  await kill()
  const sessions = () => world.backend.state.sessions.values().length
  expect(sessions()).toBe(1)
  phone = await world.openPhone(BIOMETRICS_PASS, 'first')
  await expect.poll(sessions).toBe(0)
  await signInAgain(phone, '13900000001')
  await onPage(phone, HOME).getByText(BREAKFAST).waitFor()

  // She closes her account, and the phone dies before the answer.
  await world.order('fault', { path: 'account/close', hold: true })
  await openPage(phone, 'pages/user/settings/security')
  await button(phone, '注销账号').click()
  await button(phone, '继续注销').click()
  const killAgain = await world.prepareKill(phone)
  await button(phone, '确认并注销').click()
  await expect.poll(sessions).toBe(0)
  await killAgain()
  phone = await world.openPhone(BIOMETRICS_PASS, 'first')
  const word = phone.getByText(/^注销申请已提交/)
  await word.waitFor()
  // Once more, because she hadn't had the time to read it. After that never again.
  await phone.reload()
  await word.waitFor()
  await word.waitFor({ state: 'detached' })
  await phone.reload()
  await phone.getByText('进入Mivra').waitFor()
  expect(await word.count()).toBe(0)
})

test('an update survives a dead battery, but not a changed byte', async () => {
  const offer = { update_type: UPDATE_TYPE.NORMAL, update_method: UPDATE_METHOD.WGT }
  await world.order('update', { version: '9.0.0', ...offer })
  let phone = await openHome('second', '13900000001')
  const devtools = await phone.context().newCDPSession(phone)
  const slow = { offline: false, latency: 0, downloadThroughput: 1_000_000, uploadThroughput: -1 }
  await devtools.send('Network.emulateNetworkConditions', slow)
  await button(phone, '立即升级').click()
  await phone.getByText(/极速下载新版本... [4-7]\d%/).waitFor()
  const kill = await world.prepareKill(phone)
  await kill()

  phone = await world.openPhone(BIOMETRICS_PASS, 'second')
  await button(phone, '立即升级').click()
  await Promise.all([phone.waitForEvent('load'), button(phone, '立即重启').click()])
  await onPage(phone, HOME).getByText(BREAKFAST).waitFor()
  await openPage(phone, 'pages/user/settings/about')
  await phone.getByText('Version 9.0.0').waitFor()

  await world.order('update', { version: '9.0.1', ...offer })
  await phone.route('**/packages/**', async (route) => {
    const response = await route.fetch()
    const body = await response.body()
    body[1000]! ^= 1
    await route.fulfill({ response, body })
  })
  await openPage(phone, SETTINGS)
  await button(phone, '检查更新 有新版本').click()
  await button(phone, '立即升级').click()
  await phone.getByText('更新安装失败').waitFor()
  expect(await button(phone, '立即安装').count()).toBe(0)
})
