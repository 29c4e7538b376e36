/*
 * Follows two new users through their first minutes: one sets a startup password and meets it at
 * the next start, the other fills in a real name, a home town and schools. The first part types
 * through the browser's input method events as well as by plain entry, and reopens the phone to
 * see what it kept. The second part ends by reading the account from the backend's state, so what
 * was saved is checked apart from what the page shows.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import {
  BIOMETRICS_PASS,
  control,
  enterPassword,
  onPage,
  signIn,
  startWorld,
  WITHOUT_BIOMETRICS,
} from './world'

const world = await startWorld()
afterAll(world.end)

/** Types like an input method, which sends the digits again when the field loses the focus. */
async function compose(phone: Page, digits: string): Promise<void> {
  const devtools = await phone.context().newCDPSession(phone)
  // Each step replaces the whole composition: 2, 24, 246 and so on up to 246810. The text is never
  // committed, so it is still being composed when the field loses the focus, which is when the
  // digits arrive a second time.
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
  // Digits that are sent twice must not count as the confirmation too, so the app has to stop here
  // and ask.
  await phone.getByText('请再次输入以确认').waitFor()
  await enterPassword(phone, '111111')
  await phone.getByText('两次输入不一致').waitFor()
  // After a mismatch the choice starts over: this entry is the new password and the one after it
  // confirms it.
  await enterPassword(phone, '246810')
  await phone.getByText('请再次输入以确认').waitFor()
  await enterPassword(phone, '246810')
  await onPage(phone, HOME).waitFor()
  await phone.context().close()

  // The same phone again: its sign-in and password have outlived the closed context, so the app
  // starts at the lock.
  phone = await world.openPhone(WITHOUT_BIOMETRICS)
  await phone.getByRole('heading', { name: '输入启动密码' }).waitFor()
  // The home page may not even be in the DOM below the lock.
  expect(await onPage(phone, HOME).count()).toBe(0)
  await enterPassword(phone, '000000')
  await phone.getByText('启动密码错误').waitFor()
  await enterPassword(phone, '246810')
  await onPage(phone, HOME).waitFor()
})

test('a newcomer tells of himself: the schools that are left go with him, and a failure keeps the page', async () => {
  await world.order('notify', { notifications: [] })
  const phone = await world.openPhone(BIOMETRICS_PASS, 'second')
  await signIn(phone, '13900000008')
  await onPage(phone, HOME).waitFor()
  // With this type the page continues to the profile through 下一步, where the plain real-name page
  // ends with 完成.
  await control(phone, 'raise', 'openPage', '/pages/login/realname?type=onboarding')
  const realName = onPage(phone, 'pages/login/realname')
  await realName.getByPlaceholder('请输入真实姓名').fill('江小鱼')
  await realName.getByPlaceholder('请输入身份证号').fill('11010519491231002X')
  await realName.getByText('下一步').click()

  const page = onPage(phone, 'pages/login/profile-fill')
  await page.getByText('请选择家乡').click()
  // The order matters, as each choice opens the next level. The last match is taken because the
  // same words may also stand on the page below the picker.
  for (const choice of ['湖南省', '长沙市', '岳麓区', '完成选择'])
    await phone.getByText(choice, { exact: true }).last().click()
  await page.getByText('湖南省-长沙市-岳麓区').waitFor()

  const school = onPage(phone, 'pages/user/profile/education-edit')
  // Opens the picker of a row and confirms the value it already stands on.
  const choose = async (row: string) => {
    await school.getByText(row, { exact: true }).click()
    await phone.getByText('确定', { exact: true }).last().click()
  }

  const save = async () => {
    await school.getByText('保存', { exact: true }).click()
    await school.waitFor({ state: 'detached' })
  }
  for (const name of ['北京大学', '湖南大学']) {
    await page.getByText('+ 添加').click()
    await choose('学校类型')
    await school.getByText('学校', { exact: true }).click()
    await phone.getByPlaceholder(/搜索/).fill(name)
    await onPage(phone, 'pages/user/profile/school-search').getByText(name, { exact: true }).first().click()
    await choose('入学时间')
    await choose('毕业时间')
    await save()
  }
  // Removes the first of the two schools, so the other one moves up. The edit that follows must
  // reach 湖南大学 at its new place.
  await page.getByText('北京大学').click()
  await school.getByText('删除此教育经历').click()
  await phone.getByText('确认', { exact: true }).click()
  await school.waitFor({ state: 'detached' })
  await page.getByText('湖南大学').click()
  await school.locator('textarea').fill('岳麓山下')
  await save()

  // Fails a single call, without a message, so the page shows its own text. The second tap finds
  // the backend working again.
  await world.order('fault', { path: 'user/location/update', times: 1, code: 500 })
  await page.getByText('完成', { exact: true }).click()
  await phone.getByText('保存失败').waitFor()
  await page.getByText('完成', { exact: true }).click()
  await page.waitFor({ state: 'detached' })
  const account = world.backend.state.accounts.values().find((one) => one.phone === '13900000008')!
  // Lists are matched with their length, so a school that the repeated saving stored twice would
  // fail here.
  expect(account.schools).toMatchObject([{ name: '湖南大学', experience: '岳麓山下' }])
  expect(account).toMatchObject({ location: { city: '长沙市' } })
})
