import { beforeAll, beforeEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { defineComponent, h, nextTick, ref } from 'vue'
import clip from '@/../backend/seed/clip.mp4?url'
import { controls } from '@/kit/controls'
import { navigateTo, pageList } from '@/kit/pages'
import { pause } from '@/kit/pause'
import { open, runPages } from '@/testing/pages'
import { drag, touch } from '@/testing/touch'
import FullScreenVideo from './index.vue'

const isOpen = ref(false)
const src = ref(clip)
const home = defineComponent(() => () => [
  h('button', { 'aria-label': '打开', onClick: () => (isOpen.value = true) }, '打开'),
  h(FullScreenVideo, {
    src: src.value,
    visible: isOpen.value,
    'onUpdate:visible': (value: boolean) => (isOpen.value = value),
  }),
])
beforeAll(() => runPages({ home }, ['other']))

const video = () => document.querySelector('video')!
const button = (label: string) => document.querySelector<HTMLElement>(`button[aria-label="${label}"]`)!
const isPlaying = () => !video().paused && video().currentTime > 0

beforeEach(async () => {
  isOpen.value = false
  src.value = clip
  await open('/home')
  await userEvent.click(button('打开'))
  await expect.poll(isPlaying).toBe(true)
})

async function pauseAt(second: number) {
  video().pause()
  video().currentTime = second
  await expect.poll(() => document.querySelector('time')!.textContent).toBe(`00:0${second}`)
}

/** Only wide videos can be turned, and the sample isn't one. */
async function turn() {
  Object.defineProperty(video(), 'videoWidth', { value: 1280 })
  video().dispatchEvent(new Event('loadedmetadata'))
  await nextTick()
  await userEvent.click(button('横屏播放'))
}

test('the back key turns the video back, then closes it, and the page stays', async () => {
  await turn()
  const press = async () => {
    controls.raise('pressBack')
    await pause(400)
    return [document.querySelector('.is-across') !== null, isOpen.value, pageList().length]
  }
  expect(await press()).toEqual([false, true, 1])
  expect(await press()).toEqual([false, false, 1])
  await expect.poll(() => document.querySelector('video')).toBeNull()
})

test('it stops when the app goes away or a page covers it, also while it still loads', async () => {
  controls.raise('hideApp')
  expect(video().paused).toBe(true)
  controls.raise('showApp')
  await pause(200)
  expect(video().paused, 'no sudden sound after the return').toBe(true)

  await userEvent.click(button('播放'))
  expect(video().paused).toBe(false)
  await new Promise<void>((complete) => navigateTo({ url: '/other', complete }))
  expect(video().paused).toBe(true)
  src.value = `${clip}?again`
  await expect.poll(() => video().readyState).toBeGreaterThan(0)
  await pause(100)
  expect(video().paused, 'loaded behind another page').toBe(true)
})

test('sound that is off stays off, whatever address comes and wherever a finger swipes', async () => {
  await userEvent.click(button('静音'))
  src.value = `${clip}?stored`
  await expect.poll(() => video().currentSrc).toContain('stored')
  await drag({ x: 300, y: 500 }, { x: 300, y: 300 })
  expect(document.body.textContent).toContain('已静音')
  await touch('touchEnd')
  expect(video().muted).toBe(true)
})

test('after an error it goes on where it stopped', async () => {
  await pauseAt(2)
  video().dispatchEvent(new Event('error'))
  await expect.poll(() => document.body.textContent).toContain('视频加载失败，请稍后重试')
  await userEvent.click([...document.querySelectorAll('button')].find((one) => one.innerText === '重新播放')!)
  await expect.poll(isPlaying).toBe(true)
  expect(video().currentTime).toBeGreaterThanOrEqual(2)
  src.value = '_doc/deleted.mp4'
  await expect.poll(() => document.body.textContent).toContain('视频加载失败，请稍后重试')
})

test.each([
  ['upright', { x: 60, y: 400 }, { x: 255, y: 400 }],
  ['turned', { x: 200, y: 200 }, { x: 200, y: 622 }],
])('a swipe over half of the %s video seeks by half of its length', async (view, from, to) => {
  if (view === 'turned') await turn()
  await pauseAt(1)
  await drag(from, to)
  await touch('touchEnd')
  await expect.poll(() => video().currentTime).toBeCloseTo(1 + video().duration / 2, 0)
})
