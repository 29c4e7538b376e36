import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { finger } from './finger'
import { BIOMETRICS_PASS, control, onPage, signIn, signInAgain, startWorld } from './world'

const world = await startWorld()
afterAll(world.end)
await world.order('notify', { notifications: [] })

const TEXT = '成本核算：花盆 40'
const detail = (phone: Page) => onPage(phone, 'pages/community-story-detail/index')
const card = (phone: Page) => phone.locator('.feed .story', { hasText: TEXT })

test('a reader likes and answers a story, each once, until its author takes it back', async () => {
  // iOS doesn't start the program again after a sign-out.
  const system = { 'system.device': { answer: { platform: 'ios' } } }
  const phone = await world.openPhone({ ...BIOMETRICS_PASS, ...system }, 'reader')
  await signIn(phone, '13800000001')
  const { moments } = world.backend.state
  const story = moments.values().find(({ content }) => content.includes(TEXT))!
  moments.change(story.id, { content: story.content.repeat(50) })
  await phone.getByText(/^\s*发现/).click()
  const comments = () => world.backend.state.comments.filter(({ moment }) => moment === story.id)
  const [before] = [comments().length]

  await card(phone).getByLabel('点赞').click()
  await card(phone).getByLabel('取消点赞').waitFor()
  // The comments are in view, however long the story above them is.
  await card(phone).getByLabel('评论').click()
  const firstComment = detail(phone).locator('.comment').first()
  await expect.poll(async () => (await firstComment.boundingBox())?.y).toBeLessThan(800)
  await detail(phone).locator('.composer').getByLabel('取消点赞').waitFor()

  // A finger beside the names reaches one too, but all likers are shown.
  for (const beside of ['img', 'span span']) {
    await (await finger(phone)).touch(detail(phone).locator(`.likers ${beside}`))
    await onPage(phone, 'pages/like-list/index').getByLabel('返回').click()
  }

  // The comment arrives, its answer doesn't: text and composer stay for another try.
  await detail(phone).locator('.composer').getByLabel('评论').click()
  await detail(phone).locator('textarea').fill('番茄给我留一个')
  await world.order('fault', { path: 'moment/comment/create', times: 0, cut: 'after' })
  await detail(phone).getByText('发送', { exact: true }).click()
  await phone.getByText('网络开小差了').waitFor()
  await world.order('clear', {})
  await detail(phone).getByText('发送', { exact: true }).click()
  await phone.getByText('发送成功').waitFor()
  await detail(phone).locator('.comment').getByText('番茄给我留一个').waitFor()
  expect(comments()).toHaveLength(before + 1)

  // Who answers a comment can go on to another one.
  await detail(phone).locator('.comment').getByText('回复').last().click()
  // Words that were begun as a reply stay without it. Who leaves while they are on their way finds them still being sent.
  await detail(phone).locator('.comment').getByText('回复').first().click()
  await detail(phone).locator('textarea').fill('我周末来拿')
  await detail(phone).getByLabel('不回复').click()
  expect(await detail(phone).locator('textarea').inputValue()).toBe('我周末来拿')
  await world.order('fault', { path: 'moment/comment/create', times: 1, delay: 4000 })
  await detail(phone).getByText('发送', { exact: true }).click()
  await control(phone, 'raise', 'pressBack')
  await detail(phone).getByLabel('返回').click()
  await detail(phone).waitFor({ state: 'detached' })
  await card(phone).locator('p').click()
  await detail(phone).locator('.hint').click()
  await detail(phone).getByText('发送中', { exact: true }).waitFor()
  await phone.getByText('发送成功').waitFor()
  expect(comments()).toHaveLength(before + 2)

  await control(phone, 'raise', 'pressBack')
  await detail(phone).getByLabel('返回').click()
  await detail(phone).waitFor({ state: 'detached' })

  // The list counts a comment that was sent before the story's own counts were there.
  const count = async () => Number(await card(phone).getByLabel('评论').innerText())
  const known = await count()
  await world.order('fault', { path: 'moment', times: 1, delay: 4000 })
  await card(phone).locator('p').click()
  await detail(phone).locator('.hint').click()
  await detail(phone).locator('textarea').fill('谢谢')
  await detail(phone).getByText('发送', { exact: true }).click()
  await detail(phone).locator('.hint').waitFor()
  await detail(phone).getByLabel('返回').click()
  await detail(phone).waitFor({ state: 'detached' })
  expect(await count()).toBe(known + 1)

  // The next user of the phone doesn't find what the last one has begun to write.
  await card(phone).locator('p').click()
  await detail(phone).locator('.hint').click()
  await detail(phone).locator('textarea').fill('别告诉别人')
  await control(phone, 'raise', 'pressBack')
  await detail(phone).locator('.hint').getByText('别告诉别人').waitFor()
  await control(phone, 'raise', 'openPage', '/pages/user/settings/index')
  await phone.getByRole('button', { name: '退出登录' }).click()
  await phone.getByRole('button', { name: '确认' }).click()
  await signInAgain(phone, '13800000003')
  await phone.getByText(/^\s*发现/).click()
  await card(phone).locator('p').click()
  await detail(phone).locator('.hint').getByText('说点什么...').waitFor()
  await detail(phone).getByLabel('返回').click()
  await detail(phone).waitFor({ state: 'detached' })

  moments.change(story.id, { is_public: false })
  await card(phone).locator('p').click()
  await phone.getByText('内容不存在', { exact: true }).waitFor()
  await detail(phone).waitFor({ state: 'detached' })
  await expect.poll(() => card(phone).count()).toBe(0)
})

test('a saved story can be published for some seconds, and as long as the user has begun to', async () => {
  const phone = await world.openPhone(BIOMETRICS_PASS, 'author')
  await signIn(phone, '13800000001')
  const hand = await finger(phone)
  await phone.getByText(/^\s*发现/).waitFor()
  const { moments } = world.backend.state
  const { id } = moments.find(({ content }) => content.includes('鱼竿'))!
  const page = onPage(phone, 'pages/story-feed-detail/index')
  const offer = page.getByRole('button', { name: '发布到故事圈' })
  const open = () =>
    control(phone, 'raise', 'openPage', `/pages/story-feed-detail/index?id=${id}&type=quick_publish`)

  await open()
  await offer.waitFor()
  await offer.waitFor({ state: 'detached', timeout: 5000 })
  await page.getByLabel('返回').click()
  await page.waitFor({ state: 'detached' })

  // Only a copy is there when it is tapped; the topics wait for the story.
  await world.order('fault', { path: 'moment', times: 0, delay: 1000 })
  await open()
  // It may go before a busy machine has tapped it.
  await offer.evaluate((bar) => bar.getAnimations().forEach((animation) => animation.pause()))
  await hand.touch(offer)
  const publish = phone.getByRole('button', { name: '公开', exact: true })
  await publish.waitFor()
  await world.order('clear', {})
  await phone.waitForTimeout(4000)
  await control(phone, 'raise', 'pressBack')
  await hand.touch(offer)
  await publish.click()
  await phone.getByText('已发布到故事圈').waitFor()
  await offer.waitFor({ state: 'detached' })
  expect(moments.get(id)!.is_public).toBe(true)
})
