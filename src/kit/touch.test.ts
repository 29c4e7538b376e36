import { afterEach, beforeEach, expect, test } from 'vitest'
import { type App, createApp, h, withDirectives } from 'vue'
import { drag, type Finger, touch } from '@/testing/touch'
import { pause } from './pause'
import { type Touch, vTouch } from './touch'

let events: string[]
let shouldClaim: (touch: Touch) => boolean
let app: App
let scrolled: number

/** A row with a long press and a button, in a card with a long press, in a page that scrolls. */
beforeEach(async () => {
  events = []
  scrolled = 0
  shouldClaim = () => false
  document.body.innerHTML = '<div id="app" style="position: fixed; inset: 0; overflow: auto"></div>'
  const record = (name: string) => () => void events.push(name)
  const move = (touch: Touch) => {
    if (shouldClaim(touch)) touch.claim()
    if (events.at(-1) !== 'move') events.push('move')
  }
  app = createApp(() => {
    // The browser scrolls only what is painted.
    const button = h(
      'button',
      { style: 'margin: 0 0 0 300px; height: 50px', onClick: record('button') },
      '确认',
    )
    const style = 'height: 2000px; background: linear-gradient(red, blue)'
    const row = h('div', { style, onClick: record('tap') }, button)
    const handlers = { move, end: record('end'), cancel: record('cancel'), longPress: record('long press') }
    return withDirectives(h('div', withDirectives(row, [[vTouch, handlers]])), [
      [vTouch, { longPress: record('outer long press') }],
    ])
  })
  app.mount('#app')
  const page = document.querySelector('#app')!
  page.addEventListener('scroll', () => (scrolled = page.scrollTop))
  await pause(100)
})
afterEach(() => app.unmount())

/** On a busy machine the first move may come too late to prevent a long press. */
const withoutPress = () => events.filter((name) => name !== 'long press')

async function dragUp() {
  await drag({ x: 200, y: 400 }, { x: 200, y: 200 })
  // Stand still, so that the page doesn't scroll on.
  await pause(100)
  await touch('touchEnd')
  await pause(100)
}

// On a busy machine the finger may be lifted too late for a tap.
test(
  'a finger that stays still taps, also after a long press, which only the innermost element gets',
  { retry: 5 },
  async () => {
    await touch('touchStart', { x: 100, y: 50 })
    await touch('touchEnd')
    await pause(100)
    expect(events).toEqual(['end', 'tap'])
    events = []
    await touch('touchStart', { x: 100, y: 50 })
    await pause(600)
    await touch('touchEnd')
    await pause(100)
    expect(events).toEqual(['long press', 'end', 'tap'])
  },
)

test('a slow press on a button inside is a tap on it, and a finger that stops a rolling list does nothing', async () => {
  await touch('touchStart', { x: 315, y: 25 })
  await pause(600)
  await touch('touchEnd')
  await pause(100)
  expect(events).toEqual(['end', 'button', 'tap'])

  events = []
  const rolling = setInterval(() => (document.querySelector('#app')!.scrollTop += 2), 16)
  await pause(100)
  await touch('touchStart', { x: 100, y: 300 })
  clearInterval(rolling)
  await pause(600)
  await touch('touchEnd')
  await pause(100)
  expect(events).toEqual(['end'])
})

test('two fingers neither press nor swipe', async () => {
  shouldClaim = () => true
  const spread = (distance: number) => [
    { x: 200 - distance, y: 300 },
    { x: 220 + distance, y: 300 },
  ]
  for (const distance of [0, 100]) {
    await touch('touchStart', ...spread(0))
    await pause(600)
    await touch('touchMove', ...spread(distance))
    await touch('touchEnd')
    await pause(100)
  }
  expect(events).toEqual(['end', 'cancel'])

  // One that was claimed before goes on.
  events = []
  const [finger, other] = spread(100) as [Finger, Finger]
  await drag({ x: 200, y: 300 }, finger)
  await touch('touchStart', finger, other)
  await touch('touchMove', { ...finger, y: 200 }, other)
  await touch('touchEnd')
  await pause(100)
  expect(withoutPress()).toEqual(['move', 'end'])
})

test('a finger scrolls the page unless an element claims it', async () => {
  await dragUp()
  expect(withoutPress()).toEqual(['move', 'cancel'])
  await expect.poll(() => scrolled).toBeGreaterThan(0)
  const offset = scrolled
  events = []
  shouldClaim = () => true
  await dragUp()
  expect(withoutPress()).toEqual(['move', 'end'])
  expect(scrolled).toBe(offset)
})
