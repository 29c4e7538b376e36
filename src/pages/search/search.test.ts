import { beforeAll, expect, test } from 'vitest'
import { open, runPages, service, type } from '@/testing/pages'
import SearchPage from './index.vue'

const SEARCH = 'pages/search/index'

beforeAll(() => runPages({ [SEARCH]: SearchPage }, ['pages/home/index']))

test('a closed filter bar shows that it filters, until a new word is searched', async () => {
  service.answers = { moments: { moments: [] }, keyword: {} }
  await open(`/${SEARCH}?year=2026&month=5`)
  const icon = () => document.querySelector<HTMLElement>('[aria-label="筛选"]')!
  const picture = () => getComputedStyle(icon()).backgroundImage
  const bar = () => document.querySelector<HTMLElement>('.filters')!
  await expect.poll(() => bar().checkVisibility()).toBe(true)
  const whileOn = picture()
  icon().click()
  await expect.poll(() => bar().checkVisibility()).toBe(false)
  expect(picture()).toBe(whileOn)
  await type('妈妈')
  await expect.poll(picture).not.toBe(whileOn)
})
