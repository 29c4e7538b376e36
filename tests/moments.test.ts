/*
 * Checks the list of moments and the community feed against a network that fails, loses answers or
 * returns errors. One phone and its moments serve the whole file, and tests build on what earlier
 * ones left: the breakfast moment must be private again before the deletion test reloads, and the
 * tag filter must be back on the full list. `otherUser` asks the backend directly, which shows
 * what was really stored and not just what the phone displays. Faults are ordered right before the
 * step they should hit.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { App } from '../backend/test-services'
import { MOMENT_BIZ } from '../contract/moments'
import { BIOMETRICS_PASS, chooseFromMenu, control, onPage, signIn, startWorld } from './world'

const BREAKFAST = '今天刚排到窗口'
const DREAM = '睡前抄下的一段'
const UPDATE = 'moment/is_public/update'

const world = await startWorld()
let phone: Page
let otherUser: App

beforeAll(async () => {
  await world.order('notify', { notifications: [] })
  otherUser = await new App(world.backend.apiOrigin).signIn('13800000002')
  phone = await world.openPhone(BIOMETRICS_PASS)
  await signIn(phone, '13800000001')
  await onPage(phone, 'pages/home/index').getByText(BREAKFAST).waitFor()
})
afterAll(world.end)

/**
 * Tabs keep their hidden rows in the DOM, so only visible rows are matched.
 */
const card = (text: string) => phone.locator('.list .row:visible', { hasText: text })
const openTab = (name: string) => phone.locator('.tab-bar').getByText(name).click()
const cutNetwork = (isCut: boolean) => world.cutNetwork(phone, isCut)
/** The next call is carried out, but its answer is lost. */
const loseAnswer = (path: string) => world.order('fault', { path, times: 1, cut: 'after' })

const choose = (text: string, action: string) => chooseFromMenu(card(text).getByText(text), action)

/** The story about this breakfast, as another user sees it in the community. */
async function storyForOthers() {
  const { moments } = await otherUser.ask('moments', { biz: MOMENT_BIZ.COMMUNITY })
  return moments!.find(({ content }) => content?.includes(BREAKFAST))
}

/** In one step, because the list may remove a row between finding and reading it. */
const rowTexts = () =>
  phone
    .locator('.list')
    .evaluate((list) => [...list.querySelectorAll<HTMLElement>('.row')].map((row) => row.innerText))

/** Scrolls down to a line. Returns the texts of all rows on the way. */
async function scrollTo(line: string): Promise<Set<string>> {
  const texts = new Set<string>()
  // isVisible answers at once, whereas boundingBox waits for its element. Asking the first
  // beforehand keeps the loop scrolling while the line doesn't exist yet.
  const position = async () =>
    (await phone.getByText(line).isVisible()) && phone.getByText(line).boundingBox()
  // Goes on while the line is absent or lies below 800 px. A line found at y = 950 takes one more
  // turn of 700 px, stands at about 250 and ends the loop.
  for (let box = await position(); !box || box.y > 800; box = await position()) {
    // The rows are read before the wheel turns, because scrolling may take them out of the list.
    // The set ignores rows that two readings share.
    for (const text of await rowTexts()) texts.add(text)
    await phone.mouse.wheel(0, 700)
    await phone.waitForTimeout(50)
  }
  return texts
}

test('moments can be filtered by tag and scrolled to the end, even if the network fails on the way', async () => {
  const bar = phone.locator('.list nav')
  await bar.getByText('厨房').click()
  await card(DREAM).waitFor({ state: 'detached' })
  await card(BREAKFAST).waitFor()
  // The stored rows come first. A reload that the cut breaks off would be repeated, together with the failed page.
  const reload = phone.waitForResponse((answer) => answer.url().endsWith('/moments'))
  await bar.getByText('全部').click()
  await card(DREAM).waitFor()
  // The response event fires with the headers. finished() also waits for the body, which the cut
  // could otherwise still interrupt.
  await (await reload).finished()

  // Wheel events go to whatever is under the mouse, so it has to rest on the list.
  await phone.mouse.move(200, 600)
  await cutNetwork(true)
  const first = await scrollTo('加载失败，点击重试')
  expect(first.size).toBe(10)
  const missing = phone.locator('.list .image.is-failed')
  await missing.first().waitFor()
  await cutNetwork(false)
  // Nobody taps the pictures: they must load again by themselves once the network is back.
  await expect.poll(() => missing.count(), { timeout: 15_000 }).toBe(0)
  const others = await scrollTo('没有更多了')
  // Both walks may read the same rows, so the union is counted: 10 rows from before the cut plus
  // the new ones must give 26 different texts.
  expect(new Set([...first, ...others]).size).toBe(26)

  // Another tag starts at its first row, below the pinned bar.
  await bar.getByText('家人').click()
  await expect.poll(() => card(DREAM).isVisible()).toBe(true)
  const [barBox, cardBox] = await Promise.all([bar.boundingBox(), card(DREAM).boundingBox()])
  // The gap between the bar's lower edge and the card's top. With a bar at y = 40 and 44 high, a
  // card at 84 gives 0. Zero digits of precision allow less than half a pixel.
  expect(cardBox!.y - barBox!.y - barBox!.height).toBeCloseTo(0, 0)
  await bar.getByText('全部').click()
})

test('a moment is published with a topic and made private again, and the card shows what others see', async () => {
  await choose(BREAKFAST, '发布到故事圈')
  const sheet = phone.locator('.topics')
  await sheet.getByText('一日三餐').click()
  await cutNetwork(true)
  await sheet.getByRole('button', { name: '公开' }).click()
  await phone.getByText('网络开小差了').waitFor()
  // The failed call must leave the card private and the sheet open with its topic chosen, since
  // the next tap uses that same sheet.
  await card(BREAKFAST).getByText('仅自己可见').waitFor()
  await cutNetwork(false)
  // The backend has published the moment although the phone hears nothing, so the app must still
  // end up showing it as public.
  await loseAnswer(UPDATE)
  await sheet.getByRole('button', { name: '公开' }).click()
  await sheet.waitFor({ state: 'detached' })
  await card(BREAKFAST).getByText('公开可见').waitFor()
  expect((await storyForOthers())!.topics!.map(({ name }) => name)).toEqual(['一日三餐'])
  const stories = phone.locator('.feed .story')
  const story = stories.filter({ hasText: BREAKFAST })
  await openTab('发现')
  await story.waitFor()
  await openTab('故事')

  // An error of the server, unlike a cut, brings its own message, which the user must see while
  // the card stays public.
  await world.order('fault', { path: UPDATE, times: 1, code: 500, message: '请稍后再试' })
  await choose(BREAKFAST, '标记为私密')
  await phone.getByText('请稍后再试').waitFor()
  await card(BREAKFAST).getByText('公开可见').waitFor()
  await choose(BREAKFAST, '标记为私密')
  await phone.getByText('已标记为私密').waitFor()
  await card(BREAKFAST).getByText('仅自己可见').waitFor()
  expect(await storyForOthers()).toBeUndefined()
  await openTab('发现')
  // Waits until the feed has stories, because a count of 0 in an empty feed would prove nothing.
  await stories.first().waitFor()
  expect(await story.count()).toBe(0)
})

test('a stored session that does not name its user still shows the moments', async () => {
  const { headers } = await new App(world.backend.apiOrigin).signIn('13800000001')
  // The session stores the bare token, while the header carries it with its scheme in front.
  const token = headers.authorization!.replace('Bearer ', '')
  const session = { token, refreshToken: '', userInfo: null, expiresAt: 0 }
  await control(phone, 'raise', 'store', { key: 'user', value: JSON.stringify(session) })
  await phone.reload()
  await card(BREAKFAST).waitFor()
})

test('a featured moment is shown above all others until it is deleted, and does not come back', async () => {
  const featured = phone.locator('.list section', { hasText: '精华故事' }).locator('article')
  await featured.filter({ hasText: DREAM }).waitFor()
  await cutNetwork(true)
  await choose(DREAM, '取消精华标记')
  const failure = phone.getByText('网络开小差了')
  await failure.waitFor()
  await featured.filter({ hasText: DREAM }).waitFor()
  // The next failure shows the same words. Unless this message is gone first, the later wait would
  // be met by the old one.
  await failure.waitFor({ state: 'hidden' })
  await choose(DREAM, '删除')
  await phone.getByText('确定删除').click()
  await failure.waitFor()
  await card(DREAM).waitFor()
  await cutNetwork(false)

  // In the community too.
  await openTab('发现')
  // The feed is loaded before the moment is published, so the story has to be added to an existing
  // feed, and later removed from it.
  await phone.locator('.feed .story').first().waitFor()
  await openTab('故事')
  await choose(DREAM, '发布到故事圈')
  await phone.getByRole('button', { name: '公开' }).click()
  await card(DREAM).getByText('公开可见').waitFor()
  await expect.poll(() => phone.locator('.feed .story', { hasText: DREAM }).count()).toBe(1)
  await loseAnswer('moment/delete')
  await choose(DREAM, '删除')
  await phone.getByText('确定删除').click()
  await phone.getByText('删除成功').waitFor()
  // Counts hidden elements too, so the moment must be gone from the list and from the feed behind
  // the other tab.
  await expect.poll(() => phone.getByText(DREAM).count()).toBe(0)

  // Zero times means until further notice, and the calls are cut before they are carried out.
  // After the reload the rows can therefore come only from the phone's own storage, which must
  // have forgotten the deleted moment.
  await world.order('fault', { path: '*', times: 0, cut: 'before' })
  await phone.reload()
  await card(BREAKFAST).waitFor()
  expect(await phone.getByText(DREAM).count()).toBe(0)
})
