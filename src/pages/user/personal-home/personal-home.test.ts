import { beforeAll, expect, test } from 'vitest'
import { navigateBack, navigateTo } from '@/kit/pages'
import { useUserStore } from '@/store/modules/user'
import { currentRoute, open, runPages, service } from '@/testing/pages'
import PersonalHome from './index.vue'

const HOME = 'pages/user/personal-home/index'
const ELSEWHERE = 'pages/launch/index'
beforeAll(() => runPages({ [HOME]: PersonalHome }, [ELSEWHERE]))

test('a home that was opened without network tells whose it is when the network returns', async () => {
  await open(`/${HOME}?user_id=8`)
  const head = () => document.querySelector('.person')!.textContent
  await expect.poll(head).toContain('加载失败')
  service.answers = { profile: { user: { id: '8', username: '周岩' } } }
  window.dispatchEvent(new Event('online'))
  await expect.poll(head).toContain('周岩')
})

test("the user's own home and its stories follow what he has edited, without loading the stories again", async () => {
  const texts = (selector: string) => [...document.querySelectorAll(selector)].map((one) => one.textContent)
  const profile = (job: string, ...schools: string[]) => ({
    user: { id: '7', username: '林小满', display_profiles: [{ display_type: 1, display_text: job }] },
    profile: { schools: schools.map((name) => ({ name })) },
  })
  const before = profile('教师', '二中', '二中')
  useUserStore().setUserInfo({ id: '7' })
  service.answers = { profile: before, moments: { moments: [{ id: 'm', user: before.user }] } }
  await open(`/${HOME}`)
  await expect.poll(() => texts('article small')).toEqual(['教师'])
  await expect.poll(() => texts('.facts button')).toEqual(['二中', '二中'])

  navigateTo({ url: `/${ELSEWHERE}` })
  await expect.poll(currentRoute).toBe(ELSEWHERE)
  service.answers.profile = profile('摄影师', '一中', '二中')
  service.calls = []
  navigateBack()
  await expect.poll(() => texts('article small')).toEqual(['摄影师'])
  expect(texts('.facts button')).toEqual(['一中', '二中'])
  expect(service.calls).toEqual(['profile'])
})
