/*
 * Edits a profile while the backend changes underneath it, answers get lost, an upload hangs and
 * the network is cut. The test is one long journey on one phone, and the schools, the picture and
 * the text are each compared with the backend or with the page's earlier state. Faults that are
 * ordered with zero times last until they are cleared, so the clearing calls are part of the
 * sequence.
 */
import { afterAll, expect, test } from 'vitest'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from './world'

const world = await startWorld()
afterAll(world.end)
await world.order('notify', { notifications: [] })

const PHONE = '13800000001'
/**
 * Looks the account up at each call, because a value kept from before would not show later
 * changes.
 */
const account = () => world.backend.state.accounts.values().find(({ phone }) => phone === PHONE)!

test('words survive a lost line, and a deletion hits the school that was opened', async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'owner')
  await signIn(phone, PHONE)
  await phone.getByRole('button', { name: '我的', exact: true }).click()
  await phone.getByLabel('编辑个人信息').click()
  const profile = onPage(phone, 'pages/user/profile/index')
  const school = onPage(phone, 'pages/user/profile/education-edit')

  // Another phone removes the first school while this one has the second open.
  await profile.getByText('杭州第二中学').click()
  await school.getByText('删除此教育经历').waitFor()
  const [first, second, ...others] = account().schools
  expect(second?.name).toBe('杭州第二中学')
  // The opened school moves from position 1 to 0 and a renamed one takes its place. A deletion by
  // position would therefore hit the wrong school.
  world.backend.state.accounts.change(account().id, { schools: [second!, { ...first!, name: '别的学校' }] })
  await school.getByText('删除此教育经历').click()
  await phone.getByText('确认', { exact: true }).click()
  await school.waitFor({ state: 'detached' })
  expect(account().schools.map(({ name }) => name)).toEqual(['别的学校', ...others.map(({ name }) => name)])
  await profile.getByText('别的学校').first().waitFor()

  // Of two schools alike, one is deleted, though its answer is lost and the user taps again.
  const [twin] = account().schools
  // Two identical entries can't be told apart by their content, so a repeated deletion could
  // easily remove both.
  world.backend.state.accounts.change(account().id, { schools: [twin!, twin!] })
  await profile.getByText('别的学校').first().click()
  const remove = async () => {
    await school.getByText('删除此教育经历', { exact: true }).click()
    await phone.getByText('确认', { exact: true }).click()
  }
  // The backend deletes the school, but the phone doesn't learn of it and keeps the page open.
  await world.order('fault', { path: 'user/school/delete', times: 0, cut: 'after' })
  await remove()
  await phone.getByText('网络开小差了').waitFor()
  await world.order('clear', {})
  // The first call has already removed one twin. This one must close the page without removing the
  // other, which the length of 1 proves.
  await remove()
  await school.waitFor({ state: 'detached' })
  expect(account().schools).toHaveLength(1)

  // While the picture uploads the page can be used, but not left.
  const changePicture = async (source: string) => {
    await profile.getByLabel('头像').click()
    // Waits for the chooser before the tap that opens it, or the event could be missed.
    const chooser = phone.waitForEvent('filechooser')
    await phone.getByText(source, { exact: true }).click()
    await (await chooser).setFiles('public/static/userhead.png')
    await phone.getByText('完成', { exact: true }).click()
  }
  // Holds the upload open until the clearing call, which gives the test time to try the back
  // button.
  await world.order('fault', { path: 'storage', times: 0, hold: true })
  await changePicture('从相册选择')
  await phone.getByText('上传中...').waitFor()
  await profile.getByLabel('返回').click()
  await phone.getByText('头像上传中，请稍候').waitFor()
  await world.order('clear', {})
  await phone.getByText('头像上传成功').waitFor()
  const picture = profile.getByLabel('头像').locator('img').first()
  const uploaded = await picture.getAttribute('src')

  // Another one, on an iPhone whose own chooser fails.
  await control(phone, 'set', 'system.device', { answer: { platform: 'ios' } })
  // When the phone's own chooser fails, the picture must still come through the browser's file
  // chooser, which changePicture waits for.
  await control(phone, 'set', 'picture-selector.openMedia', { fails: 'busy' })
  await changePicture('拍照')
  // The same file is uploaded again, so only a new address of the picture shows that the second
  // upload arrived.
  await expect.poll(() => picture.getAttribute('src')).not.toBe(uploaded)
  await control(phone, 'reset', 'system.device')

  await profile.locator('textarea').fill('明天也要好好吃饭。')
  await world.cutNetwork(phone, true)
  await profile.getByLabel('保存').click()
  await phone.getByText('网络开小差了').waitFor()
  await world.cutNetwork(phone, false)
  // The failed save must keep the text as an unsaved change: going back asks about it, and
  // confirming sends it over the restored network.
  await profile.getByLabel('返回').click()
  await phone.getByText('确认保存').click()
  await profile.waitFor({ state: 'detached' })
  expect(account().desc).toBe('明天也要好好吃饭。')
})
