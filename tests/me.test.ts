/*
 * Publishes a newcomer's private moment and checks that the real name is asked for on the way and
 * appears on the profile afterwards. The moment is saved through the backend before the phone
 * opens, so the home page has something to publish.
 */
import { afterAll, test } from 'vitest'
import { App, draft } from '../backend/test-services'
import { BIOMETRICS_PASS, chooseFromMenu, onPage, signIn, startWorld } from './world'

const HOME = 'pages/home/index'
const NEWCOMER = '13900000007'
const NOTE = '第一次自己做红烧肉'

const world = await startWorld()
afterAll(world.end)

test('publishing asks a newcomer for the real name once, and the next tap publishes', async () => {
  await world.order('notify', { notifications: [] })
  const service = await new App(world.backend.apiOrigin).signIn(NEWCOMER)
  await service.ask('moment/save', draft({ content: NOTE }))

  const phone = await world.openPhone(BIOMETRICS_PASS)
  await signIn(phone, NEWCOMER)
  const home = onPage(phone, HOME)
  await chooseFromMenu(home.getByText(NOTE), '发布到故事圈')
  const publish = phone.getByRole('button', { name: '公开', exact: true })
  await publish.click()
  await phone.getByRole('button', { name: '确认', exact: true }).click()

  const page = onPage(phone, 'pages/login/realname')
  await page.getByPlaceholder('请输入真实姓名').fill('王小川')
  await page.getByPlaceholder('请输入身份证号').fill('11010119900101129X')
  await page.getByText('完成', { exact: true }).click()
  await page.waitFor({ state: 'detached' })
  // The first tap led to the real-name page and published nothing. The sheet is still open below
  // it, so this tap needs no new choice from the menu.
  await publish.click()
  await home.getByText('公开可见').waitFor()

  // The same word may stand elsewhere on the home page, so the last exact match is taken.
  const tab = (name: string) => home.getByText(name, { exact: true }).last()
  await tab('我的').click()
  await home.getByText('王小川').waitFor()
  await home.getByText('已认证').waitFor()
})
