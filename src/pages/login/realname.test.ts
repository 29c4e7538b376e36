import { beforeAll, beforeEach, expect, test } from 'vitest'
import { navigateBack, navigateTo } from '@/kit/pages'
import { useUserStore } from '@/store/modules/user'
import { currentRoute, open, runPages, service, tap } from '@/testing/pages'
import RealNamePage from './realname.vue'

const REAL_NAME = 'pages/login/realname'
const HOME = 'pages/home/index'

const push = (url: string) => new Promise<void>((complete) => navigateTo({ url, complete }))
const texts = () => document.querySelector(`[data-route="${REAL_NAME}"]`)!.textContent!
const fields = () => [...document.querySelectorAll('input')]

function fill(...values: string[]) {
  values.forEach((value, index) => {
    fields()[index]!.value = value
    fields()[index]!.dispatchEvent(new InputEvent('input'))
  })
}

beforeAll(() => runPages({ [REAL_NAME]: RealNamePage }, [HOME]))
beforeEach(async () => {
  Object.assign(service, { answers: {}, delay: 0, calls: [] })
  useUserStore().setUserInfo({ id: '7', gender: 2 })
  await open(`/${HOME}`)
})

test('of a verified user only the ends are shown, and a new verification begins empty', async () => {
  const real_name_info = { name: '欧阳小明', id_card: '110101199003070031' }
  service.answers = { profile: { profile: { is_real_name_auth: true, real_name_info } } }
  await push(`/${REAL_NAME}?type=view`)
  await expect.poll(texts).toContain('1****************1')
  expect(texts()).toContain('欧**明')
  tap('重新认证')
  await expect.poll(() => fields().map(({ value }) => value)).toEqual(['', ''])
})

test('offline a verified user is not asked for her name again, but an unverified one is', async () => {
  useUserStore().setUserInfo({ id: '7', real_name: '林小满', is_real_name_auth: true })
  await push(`/${REAL_NAME}?type=view`)
  await expect.poll(() => service.calls).toEqual(['profile'])
  expect(texts()).toContain('林*满')
  service.answers = { profile: { profile: {} } }
  await push(`/${REAL_NAME}?type=view`)
  await expect.poll(() => fields().length).toBe(2)
})

test('two taps verify once, and the answer counts even if the user has left the page', async () => {
  await push(`/${REAL_NAME}`)
  service.answers = { real_name_auth: {} }
  fill('李', '110101199003070031')
  tap('完成')
  fill(' 李明 ', '110101199003070031')
  service.delay = 50
  tap('完成')
  tap('完成')
  await new Promise<void>((complete) => navigateBack({ complete }))
  const isVerified = () => useUserStore().userInfo
  await expect.poll(isVerified).toEqual({ id: '7', gender: 1, real_name: '李明', is_real_name_auth: true })
  expect([currentRoute(), service.calls]).toEqual([HOME, ['profile', 'real_name_auth']])
})
