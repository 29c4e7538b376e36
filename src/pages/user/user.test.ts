import { beforeAll, beforeEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import { bus } from '@/kit/bus'
import { controls } from '@/kit/controls'
import { pause } from '@/kit/pause'
import { useUserStore } from '@/store/modules/user'
import { currentRoute, open, runPages, service, toasts } from '@/testing/pages'
import UserPage from './index.vue'

const ME = 'pages/user/index'
const INTRODUCTION = 'pages/inherit-open/index'
const MANAGEMENT = 'pages/user/emergency/index'
const LEGACY = 'pages/inherit-home/index'
/** The same page can't be opened again sooner, in ms. */
const COOLDOWN = 800

const profile = {
  user: { id: '7', username: '林小满' },
  profile: { is_real_name_auth: true, follow_count: '50', location: { city: '杭州市' } },
  is_open_inherit: true,
  inherit_relations: [
    { id: 'father', name: '林建国' },
    { id: 'aunt', name: '沈芳' },
  ],
}

const shown = () => document.querySelector('.me')!.textContent!
const press = (text: string) =>
  [...document.querySelectorAll('button')].find((button) => button.textContent!.includes(text))!.click()

beforeAll(() => runPages({ [ME]: UserPage }, ['pages/launch/index', INTRODUCTION, MANAGEMENT, LEGACY]))
beforeEach(async () => {
  await open('/pages/launch/index')
  Object.assign(service, { answers: {}, delay: 0, calls: [] })
  useUserStore().logout()
  useUserStore().setUserInfo({ id: '7', username: '林小满' })
})

test('while nothing is known, the page claims nothing and leads nobody with heirs through the set-up again', async () => {
  await open(`/${ME}`)
  await expect.poll(shown).toContain('加载失败，点击重试')
  expect(shown()).not.toMatch(/未认证|请添加个人信息/)
  expect(shown()).toContain('帮助与反馈')
  press('继承模式')
  await expect.poll(toasts).toEqual(['加载失败'])
  expect(currentRoute()).toBe(ME)

  Object.assign(service, { answers: { profile }, delay: 100 })
  press('加载失败')
  await nextTick()
  expect(shown()).not.toContain('加载失败')
  await expect.poll(shown).toMatch(/已认证.*家乡·杭州.*50/)
  // What is known stays after a failure.
  service.answers = {}
  press('继承模式')
  await expect.poll(currentRoute).toBe(MANAGEMENT)
  expect(shown()).toMatch(/已认证.*家乡·杭州.*50/)
})

test('what others have left opens once, and no grant is kept without the page that ends it', async () => {
  await open(`/${ME}`)
  await expect.poll(shown).toContain('加载失败')
  service.answers = { profile, token: { access_token: 'grant', event_types: ['EVENT_TYPE_MOMENT'] } }
  // The page recovers by itself.
  window.dispatchEvent(new Event('online'))
  await expect.poll(shown).toContain('林建国的故事')
  controls.set('pages.navigateTo', { fails: 'navigateTo:fail' })
  press('沈芳的故事')
  await expect.poll(() => document.querySelector('.van-dialog')?.textContent).toContain('跳转失败')
  expect(useUserStore().inheritToken).toBe('')
  controls.reset()
  press('确定')
  await pause(COOLDOWN)

  Object.assign(service, { delay: 50, calls: [] })
  press('林建国的故事')
  press('沈芳的故事')
  await expect.poll(currentRoute).toBe(LEGACY)
  expect(service.calls).toEqual(['token'])
  expect(useUserStore().inheritToken).toBe('grant')
})

test('a verification stays when the answer to an older load arrives after it', async () => {
  const unverified = { ...profile, profile: { ...profile.profile, is_real_name_auth: false } }
  let answerLate = (_profile: object) => {}
  service.answers = { profile: new Promise((resolve) => (answerLate = resolve)) }
  await open(`/${ME}`)
  await expect.poll(() => service.calls).toEqual(['profile'])
  expect(shown(), 'what others have left would push it away from the finger').not.toContain('帮助与反馈')
  service.answers = { profile }
  bus.emit('profile-realname-updated', { realName: '林小满', isRealnameAuth: true, gender: 2 })
  await expect.poll(shown).toContain('已认证')
  answerLate(unverified)
  await pause(100)
  expect(shown()).toContain('已认证')
})
