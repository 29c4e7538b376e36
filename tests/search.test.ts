import { afterAll, expect, test } from 'vitest'
import { finger } from './finger'
import { BIOMETRICS_PASS, control, onPage, signIn, startWorld } from './world'

const world = await startWorld()
afterAll(world.end)
await world.order('notify', { notifications: [] })

test('the last word has the last say, in both searches', async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'owner')
  await signIn(phone, '13800000001')
  await phone.getByLabel('搜索').first().click()
  const own = onPage(phone, 'pages/search/index')
  await world.order('fault', { path: 'search/site/keyword', times: 1, delay: 1500 })
  await own.locator('input').fill('妈妈')
  await phone.waitForTimeout(500)
  await own.locator('input').fill('没有这样的字')
  await own.getByText('未找到相关内容').waitFor()
  await phone.waitForTimeout(1500)
  expect(await own.locator('article').count()).toBe(0)
  await own.getByLabel('返回').click()

  await phone.getByText(/^\s*发现/).click()
  await phone.getByLabel('搜索').last().click()
  const community = onPage(phone, 'pages/search-community/index')
  await world.order('fault', { path: 'community/search', times: 1, delay: 1500 })
  await community.locator('input').fill('猫')
  await phone.waitForTimeout(500)
  await community.locator('input').fill('周岩')
  await community.locator('.person', { hasText: '周岩' }).first().waitFor()
  await phone.waitForTimeout(1500)
  expect(await community.locator('.person', { hasText: '念念' }).count()).toBe(0)

  for (const [tab, word] of [
    ['用户', '许知夏'],
    ['话题', '城市漫步'],
    ['故事', '番茄'],
  ] as const) {
    await community.getByRole('tab', { name: tab }).click()
    await community.locator('input').fill(word)
    await community.locator('.paged').getByText(word).first().waitFor()
    await community.getByLabel('清除').click()
    await community.locator('.recent').getByText(word).click()
  }
})

test('what is known of a person is searched in the page and tab that show him', async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'second')
  await signIn(phone, '13800000001')
  const hand = await finger(phone)
  await phone.getByText(/^\s*发现/).click()
  for (const [route, tab] of [
    ['pages/search-community/index', '用户'],
    ['pages/search-community/user-recommend/index', '同城'],
  ] as const) {
    await control(phone, 'raise', 'openPage', `/${route}`)
    const page = onPage(phone, route)
    await page.locator('input').fill('周岩')
    await page.getByRole('tab', { name: tab }).click()
    await expect.poll(() => page.locator('.person').count()).toBe(1)
    // The facts that can be searched are right below.
    await hand.touch(page.locator('.person p').first())
    await onPage(phone, 'pages/user/personal-home/index').getByLabel('返回').click()
    if (tab === '同城') {
      // Here the people stay until others are found. This answer comes too late.
      await world.order('fault', { path: 'users', times: 1, hold: true })
      await Promise.all([phone.waitForRequest('**/users'), page.locator('input').fill('许知夏')])
    }
    await hand.touch(page.getByRole('button', { name: '深圳大学' }))
    await page.locator('.person', { hasText: '陈思远' }).waitFor()
    await world.order('release', {})
    await phone.waitForTimeout(500)
    expect(await page.locator('.person').count()).toBeGreaterThan(1)
    expect(await page.locator('input').inputValue()).toBe('深圳大学')
    expect(await page.getByRole('tab', { selected: true }).innerText()).toBe(tab)
    await page.getByLabel('返回').click()
    await phone.locator('.feed .story').first().waitFor()
    await page.waitFor({ state: 'detached' })
  }
})
