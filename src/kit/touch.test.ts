import { afterEach, beforeEach, expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { type App, createApp, h, withDirectives } from 'vue'
import { pause } from './pause'
import { type Touch, vTouch } from './touch'

const finger = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number, y = 50) =>
  cdp().send('Input.dispatchTouchEvent', {
    type,
    touchPoints: x === undefined ? [] : [{ x, y }],
  })

let events: string[]
let shouldClaim: (touch: Touch) => boolean
let app: App
let scrolled: number

/** A row with a long press, in a card with a long press, in a page that scrolls. */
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
    const row = h('div', {
      style: 'height: 2000px; background: linear-gradient(red, blue)',
      onClick: record('tap'),
    })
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

async function drag(dx: number, dy: number) {
  await finger('touchStart', 200, 400)
  for (let step = 1; step <= 10; step++)
    await finger('touchMove', 200 + (dx * step) / 10, 400 + (dy * step) / 10)
  // Stand still, so that the page doesn't scroll on.
  await pause(100)
  await finger('touchEnd')
  await pause(100)
}

// On a busy machine the finger may be lifted too late for a tap.
test(
  'a finger that stays still taps, also after a long press, which only the innermost element gets',
  { retry: 2 },
  async () => {
    await finger('touchStart', 100)
    await finger('touchEnd')
    await pause(100)
    expect(events).toEqual(['end', 'tap'])
    events = []
    await finger('touchStart', 100)
    await pause(600)
    await finger('touchEnd')
    await pause(100)
    expect(events).toEqual(['long press', 'end', 'tap'])
  },
)

test('a finger scrolls the page unless an element claims it', async () => {
  await drag(0, -200)
  expect(events).toEqual(['move', 'cancel'])
  await expect.poll(() => scrolled).toBeGreaterThan(0)
  const offset = scrolled
  events = []
  shouldClaim = () => true
  await drag(0, -200)
  expect(events).toEqual(['move', 'end'])
  expect(scrolled).toBe(offset)
})
