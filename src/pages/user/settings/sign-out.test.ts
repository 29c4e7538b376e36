import { beforeAll, expect, test, vi } from 'vitest'
import { useUserStore } from '@/store/modules/user'
import { open, runPages, service } from '@/testing/pages'
import SettingsPage from './index.vue'

const SETTINGS = 'pages/user/settings/index'
const press = (text: string) =>
  [...document.querySelectorAll('button')].findLast((button) => button.textContent!.includes(text))!.click()

beforeAll(() => runPages({ [SETTINGS]: SettingsPage }, ['pages/launch/index']))

test('signing out tells the service once, and works after ten seconds without its answer', async () => {
  service.answers.logout = new Promise(() => {})
  useUserStore().setToken('token')
  await open(`/${SETTINGS}`)
  press('退出登录')
  await expect.poll(() => document.body.textContent).toContain('确定要退出登录吗？')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  press('确认')
  press('确认')
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(useUserStore().token).toBe('')
  expect(service.calls.filter((name) => name === 'logout')).toEqual(['logout'])
})
