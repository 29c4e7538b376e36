import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { enterPassword, onPage, signIn, startWorld, WITHOUT_BIOMETRICS } from './world'

const world = await startWorld()
afterAll(world.end)

/** Types like an input method, which sends the digits again when the field loses the focus. */
async function compose(phone: Page, digits: string): Promise<void> {
  const devtools = await phone.context().newCDPSession(phone)
  for (let end = 1; end <= digits.length; end++) {
    const text = digits.slice(0, end)
    await devtools.send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end })
  }
}

const AUTH = 'pages/auth/index'
const HOME = 'pages/home/index'

test('a new user signs in, sets a startup password, and needs it at the next start', async () => {
  let phone = await world.openPhone(WITHOUT_BIOMETRICS)
  await signIn(phone, '13900000007')
  await phone.getByText('请设置6位数字启动密码').waitFor()
  // The boxes get the focus a moment after they appear.
  await onPage(phone, AUTH).locator('input:focus').waitFor()
  await compose(phone, '246810')
  await phone.getByText('请再次输入以确认').waitFor()
  await enterPassword(phone, '111111')
  await phone.getByText('两次输入不一致').waitFor()
  await enterPassword(phone, '246810')
  await phone.getByText('请再次输入以确认').waitFor()
  await enterPassword(phone, '246810')
  await onPage(phone, HOME).waitFor()
  await phone.context().close()

  phone = await world.openPhone(WITHOUT_BIOMETRICS)
  await phone.getByRole('heading', { name: '输入启动密码' }).waitFor()
  expect(await onPage(phone, HOME).count()).toBe(0)
  await enterPassword(phone, '000000')
  await phone.getByText('启动密码错误').waitFor()
  await enterPassword(phone, '246810')
  await onPage(phone, HOME).waitFor()
})
