import { expect, test } from 'vitest'
import { open, runPages, service } from '@/testing/pages'
import PersonalHome from './index.vue'

const HOME = 'pages/user/personal-home/index'

test('a home that was opened without network tells whose it is when the network returns', async () => {
  await runPages({ [HOME]: PersonalHome }, ['pages/launch/index'])
  await open(`/${HOME}?user_id=8`)
  const head = () => document.querySelector('.person')!.textContent
  await expect.poll(head).toContain('加载失败')
  service.answers = { profile: { user: { id: '8', username: '周岩' } } }
  window.dispatchEvent(new Event('online'))
  await expect.poll(head).toContain('周岩')
})
