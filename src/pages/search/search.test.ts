import { beforeAll, expect, test } from 'vitest'
import { pause } from '@/kit/pause'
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

test('what a keyboard composes is searched as soon as it is a word', async () => {
  service.answers = { keyword: {} }
  service.calls = []
  await open(`/${SEARCH}`)
  const compose = (name: string) =>
    document.querySelector('input')!.dispatchEvent(new CompositionEvent(name, { bubbles: true }))
  compose('compositionstart')
  await type('hai bian')
  await pause(500)
  await type('海边')
  compose('compositionend')
  await expect.poll(() => service.requests.keyword, { timeout: 1000 }).toEqual({ keyword: '海边' })
  expect(service.calls.filter((name) => name === 'keyword')).toHaveLength(1)
})
