import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { pause } from '@/kit/pause'
import { open, runPages, service, tap, type } from '@/testing/pages'
import { touch } from '@/testing/touch'
import { readMoment } from '@/utils/moment/records'
import MomentCard from './MomentCard.vue'
import PublishTopicModal from './PublishTopicModal.vue'
import StoryCard from './StoryCard.vue'

const LONG_PRESS = 600
const PICTURE = '/static/logo.png'
const withPhotos = (...image_urls: string[]) =>
  readMoment({ id: '1', content: '<p>番茄很甜</p>', media: { image_urls } })

let events: string[] = []
const record = (event: string) => () => void events.push(event)

/** Each card with what a long press on it does. */
const CARDS = [
  ['menu', () => h(StoryCard, { story: withPhotos(PICTURE), onHold: record('menu') })],
  ['open', () => h(MomentCard, { item: withPhotos(PICTURE, PICTURE), onClick: record('open') })],
  [
    'menu',
    () => h(MomentCard, { item: withPhotos(PICTURE), onClick: record('open'), onLongpress: record('menu') }),
  ],
] as const
const shown = ref(0)
const card = defineComponent(() => () => CARDS[shown.value]![1]())
const topics = defineComponent(
  () => () => h(PublishTopicModal, { visible: true, initialTopics: [], showFooter: false }),
)

beforeAll(() => runPages({ card, topics }, ['elsewhere']))
afterEach(() => void vi.useRealTimers())

async function press(place: DOMRect, time: number) {
  const { x, y, width, height } = place
  await touch('touchStart', { x: x + width / 2, y: y + height / 2 })
  await pause(time)
  await touch('touchEnd')
}

test('a long press does the same on photos as on the text, and where it has no meaning it is a tap', async () => {
  await open('/card')
  for (const [index, [expected]] of CARDS.entries()) {
    shown.value = index
    await pause(100)
    for (const part of ['p', ':is(.single, .cell)']) {
      events = []
      await press(document.querySelector(`article ${part}`)!.getBoundingClientRect(), LONG_PRESS)
      await pause(100)
      expect(events, `card ${index}, ${part}`).toEqual([expected])
    }
  }
})

test('the topics say that there are none only after an answer to the text that stands there', async () => {
  const text = () => document.querySelector('.scrolling')!.textContent!.trim()
  service.answers = {}
  await open('/topics')
  await expect.poll(text).toBe('加载失败，点击重试')
  service.answers = { topics: { topics: [] } }
  tap('加载失败，点击重试')
  await expect.poll(text).toBe('暂无话题')
  await type('海')
  expect(text()).toBe('加载中...')
  await expect.poll(text).toBe('暂无话题')
  service.answers = {}
  await type('海边')
  await expect.poll(text).toBe('加载失败，点击重试')
})

test('a double tap chooses one topic, though the next one moves under the finger', async () => {
  service.answers = { topics: { topics: ['1', '2', '3', '4'].map((id) => ({ id, name: `话题${id}` })) } }
  await open('/topics')
  const rows = () => [...document.querySelectorAll('li[role=button]')]
  await expect.poll(() => rows().length).toBe(4)
  await pause(500)
  await press(rows()[0]!.getBoundingClientRect(), 20)
  await pause(800)
  const place = rows()[0]!.getBoundingClientRect()
  // However slow the machine is, its second tap belongs to the first.
  vi.useFakeTimers({ toFake: ['performance'] })
  await press(place, 20)
  // The second tap begins on the chosen row and ends on the next one, which has moved there.
  await pause(250)
  await press(place, 70)
  await pause(500)
  expect([...document.querySelectorAll('.chip')].map((chip) => chip.textContent!.trim())).toEqual([
    '#话题1',
    '#话题2',
  ])
})
