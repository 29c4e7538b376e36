import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startWorld } from './world'

let world: Awaited<ReturnType<typeof startWorld>>
beforeAll(async () => void (world = await startWorld()))
afterAll(() => world.end())

/** A phone without fingerprints or faces, so that the lock rests on the startup password. */
const withoutBiometrics = (phone: Page) =>
  phone.evaluate(() => {
    controls.set('biometrics.support', { answer: [] })
  })

const onPage = (phone: Page, route: string) => phone.locator(`.page[data-route="${route}"]`)

test('a newcomer is let in, sets a startup password, and is known at the next start', async () => {
  let phone = await world.openPhone()
  await withoutBiometrics(phone)
  await phone.getByText('同意并继续', { exact: true }).click()
  await phone.getByText('其他手机号登录').click()
  await onPage(phone, 'pages/login/phone').locator('input').first().fill('13900000007')
  await phone.getByText('获取验证码').click()
  await phone.getByText('同意并登录').click()
  await onPage(phone, 'pages/login/code').locator('input').fill('1234')

  await phone.getByText('设置启动密码').waitFor()
  const digits = onPage(phone, 'pages/auth/index').locator('input')
  await digits.fill('246810')
  await phone.getByText('请再次输入以确认').waitFor()
  await digits.fill('111111')
  await phone.getByText('两次输入不一致').waitFor()
  await digits.fill('246810')
  await phone.getByText('请再次输入以确认').waitFor()
  await digits.fill('246810')
  await onPage(phone, 'pages/home/index').waitFor()

  await phone.context().close()
  phone = await world.openPhone()
  await withoutBiometrics(phone)
  await onPage(phone, 'pages/auth/index').waitFor()
  expect(await onPage(phone, 'pages/home/index').count()).toBe(0)
})
