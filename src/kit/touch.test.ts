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

let told: string[]
let claims: (touch: Touch) => boolean
let app: App
let scrolled: number

/** A row that can be pressed long, in a card that can be too, in a page that scrolls. */
beforeEach(async () => {
  told = []
  scrolled = 0
  claims = () => false
  document.body.innerHTML = '<div id="app" style="position: fixed; inset: 0; overflow: auto"></div>'
  const tell = (name: string) => () => void told.push(name)
  const move = (touch: Touch) => {
    if (claims(touch)) touch.claim()
    if (told.at(-1) !== 'move') told.push('move')
  }
  app = createApp(() => {
    // The engine scrolls only what it paints.
    const row = h('div', {
      style: 'height: 2000px; background: linear-gradient(red, blue)',
      onClick: tell('tap'),
    })
    const handlers = { move, end: tell('end'), cancel: tell('cancel'), longPress: tell('long press') }
    return withDirectives(h('div', withDirectives(row, [[vTouch, handlers]])), [
      [vTouch, { longPress: tell('outer long press') }],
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
  // At rest, so that nothing scrolls on by itself.
  await pause(100)
  await finger('touchEnd')
  await pause(100)
}

// On a busy machine the finger may be lifted too late for a tap.
test(
  'a still finger taps, also after a long press, which the innermost element hears',
  { retry: 2 },
  async () => {
    await finger('touchStart', 100)
    await finger('touchEnd')
    await pause(100)
    expect(told).toEqual(['end', 'tap'])
    told = []
    await finger('touchStart', 100)
    await pause(600)
    await finger('touchEnd')
    await pause(100)
    expect(told).toEqual(['long press', 'end', 'tap'])
  },
)

test('a finger scrolls the page unless an element claims it', async () => {
  await drag(0, -200)
  expect(told).toEqual(['move', 'cancel'])
  await expect.poll(() => scrolled).toBeGreaterThan(0)
  const place = scrolled
  told = []
  claims = () => true
  await drag(0, -200)
  expect(told).toEqual(['move', 'end'])
  expect(scrolled).toBe(place)
})
