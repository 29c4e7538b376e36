import { expect, test } from 'vitest'
import { pause } from '@/kit/pause'
import { useUserStore } from '@/store/modules/user'
import { currentRoute, open, runPages, service } from '@/testing/pages'
import ProfilePage from './index.vue'

const PROFILE = 'pages/user/profile/index'

test('what has not loaded is neither shown as missing nor asked for; a tap on it loads again', async () => {
  await runPages({ [PROFILE]: ProfilePage }, ['pages/launch/index', 'pages/login/realname'])
  // All that a sign-in tells.
  useUserStore().setUserInfo({ id: '7', username: '林小满' })
  await open(`/${PROFILE}`)
  const shown = () => document.querySelector<HTMLElement>('.page:last-child')!.innerText
  await expect.poll(shown).toContain('加载失败')
  expect(shown()).toContain('林小满')
  expect(shown()).not.toMatch(/未认证|请选择/)

  service.answers = { profile: { user: { id: '7', gender: 2 }, profile: { is_real_name_auth: true } } }
  const row = [...document.querySelectorAll<HTMLElement>('.cell')].find((cell) =>
    cell.innerText.includes('实名认证'),
  )!
  row.click()
  await expect.poll(shown).toMatch(/女[^]*已认证/)
  await pause(100)
  expect(currentRoute()).toBe(PROFILE)
})
