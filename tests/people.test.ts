/*
 * Checks that a change made on one page shows on the others: an unfollow in the person's home, the
 * list of relations and the count on the profile tab, and a removed like in the two tabs of the
 * collection. The pages are left by their own back button, so the ones below must update without
 * being opened anew.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { BIOMETRICS_PASS, onPage, signIn, startWorld } from './world'

const world = await startWorld()
afterAll(world.end)
await world.order('notify', { notifications: [] })

const leave = (phone: Page, route: string) => onPage(phone, route).getByLabel('返回').click()

test('who unfollows somebody sees it everywhere, and a story that lost its heart leaves only that tab', async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'reader')
  await signIn(phone, '13800000001')
  await phone.getByRole('button', { name: '我的', exact: true }).click()
  // Takes the first number from the button's text. A text without digits makes this throw.
  const count = async () =>
    Number(
      await phone
        .locator('.me button', { hasText: '我的关注' })
        .innerText()
        .then((text) => /\d+/.exec(text)![0]),
    )
  await phone.getByText('我的关注').waitFor()
  // The button appears before its number is loaded, so `before` may be read only once the count
  // has left 0.
  await expect.poll(count).toBeGreaterThan(0)
  const before = await count()

  await phone.getByText('我的关注').click()
  const relations = onPage(phone, 'pages/user/relations/index')
  await relations.getByPlaceholder('搜索用户').fill('周岩')
  const row = relations.locator('.person', { hasText: '周岩' })
  await expect.poll(() => relations.locator('.person').count()).toBe(1)
  await row.click()
  const home = onPage(phone, 'pages/user/personal-home/index')
  // Though the answer is lost.
  await world.order('fault', { path: 'user/follow', times: 1, cut: 'after' })
  await home.getByText('互相关注').click()
  await phone.getByText('已取消关注').waitFor()
  await home.getByText('回关').waitFor()
  await leave(phone, 'pages/user/personal-home/index')
  await row.getByText('回关').waitFor()
  await leave(phone, 'pages/user/relations/index')
  await expect.poll(count).toBe(before - 1)

  await phone.getByText('赞与收藏').click()
  const collection = onPage(phone, 'pages/user/settings/collection/index')
  // A liked story that is also a favourite, so it can vanish from one tab and remain in the other.
  const both = collection.locator('.story', { has: phone.getByLabel('取消收藏') }).first()
  const text = await both.locator('p').innerText()
  await both.getByLabel('取消点赞').click()
  // The start of the text identifies the story. The locator is evaluated anew at each use, so it
  // serves both tabs.
  const story = collection.locator('.story:visible', { hasText: text.slice(0, 20) })
  await expect.poll(() => story.count()).toBe(0)
  await collection.getByText('我收藏的').click()
  await story.getByLabel('点赞', { exact: true }).waitFor()
})
