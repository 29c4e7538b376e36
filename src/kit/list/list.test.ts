import { afterEach, beforeEach, expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { type App, type Component, createApp, defineComponent, h, nextTick, reactive, ref } from 'vue'
import { RecycleList, type RecycleListHandle, RefreshHeader, rowState } from './index'

interface Item {
  id: number
  height: number
}
const make = (from: number, count: number): Item[] =>
  Array.from({ length: count }, (_, at) => ({ id: from + at, height: 60 + ((from + at) % 5) * 40 }))

const host = reactive({ items: [] as Item[], refreshing: false, asked: 0, refreshes: 0, pulled: 0 })
const handle = ref<RecycleListHandle>()
let app: App

/** Counts the taps on it, and remembers them while it is out of sight. */
const Row = defineComponent({
  props: { item: { type: Object, required: true } },
  setup(props) {
    const taps = rowState('taps', () => ref(0))
    return () =>
      h(
        'div',
        { style: { height: `${props.item.height}px` }, onClick: () => taps.value++ },
        `${props.item.id}:${taps.value}`,
      )
  },
})

const frame = () => new Promise(requestAnimationFrame)
const settled = async () => {
  for (let count = 0; count < 12; count++) await frame()
}
const list = () => document.querySelector<HTMLElement>('.list')!
const row = (id: number) =>
  [...document.querySelectorAll<HTMLElement>('.row')].find((one) => one.textContent!.startsWith(`${id}:`))
const topOf = (id: number) => row(id)!.getBoundingClientRect().top
const scroll = async (top: number) => {
  list().scrollTop = top
  await settled()
}

beforeEach(async () => {
  Object.assign(host, { items: make(0, 200), refreshing: false, asked: 0, refreshes: 0, pulled: 0 })
  document.body.innerHTML = '<div id="app" style="position: fixed; inset: 0; height: 800px"></div>'
  app = createApp(() =>
    h(
      RecycleList as Component,
      { ref: handle, items: host.items, loadMoreOffset: 500, onLoadMore: () => host.asked++ },
      {
        refresh: () =>
          h(
            RefreshHeader,
            {
              refreshing: host.refreshing,
              onPull: (way) => (host.pulled = way),
              onRefresh: () => host.refreshes++,
            },
            () => h('p', { style: 'height: 60px' }),
          ),
        header: () => h('h1', { style: 'height: 100px; overflow-x: auto' }),
        default: ({ item }: { item: Item }) => h(Row, { item }),
      },
    ),
  )
  app.mount('#app')
  await settled()
})
afterEach(() => app.unmount())

test('only rows near the view exist, and they fill it wherever it is', async () => {
  for (const top of [0, 5000, 12_000, 3000, 1e6]) {
    await scroll(top)
    const rows = [...document.querySelectorAll('.row')].map((one) => one.getBoundingClientRect())
    expect(rows.length).toBeLessThan(40)
    expect(rows[0]!.top).toBeLessThanOrEqual(top ? 0 : 100)
    expect(rows.at(-1)!.bottom).toBeGreaterThanOrEqual(800)
  }
  expect(row(199)).toBeDefined()
})

test('nothing in view moves when rows above it grow, come or go', async () => {
  await scroll(4000)
  const [id, top] = [33, topOf(33)]
  host.items.find((item) => item.id === id - 8)!.height += 300
  await settled()
  expect(topOf(id)).toBeCloseTo(top, 0)
  host.items = [...make(1000, 50), ...host.items]
  await settled()
  expect(topOf(id)).toBeCloseTo(top, 0)
  host.items.splice(0, 60)
  await settled()
  expect(topOf(id)).toBeCloseTo(top, 0)
  expect(host.asked).toBe(0)
})

test('a row that is taken out goes smoothly, and the rows below it move up', async () => {
  const [before, after] = [topOf(3), topOf(2)]
  host.items.splice(2, 1)
  for (let turn = 0; turn < 2; turn++) await nextTick()
  expect(topOf(3)).toBeCloseTo(before, 0)
  expect(row(2)).toBeDefined()
  await expect.poll(() => topOf(3)).toBeCloseTo(after, 0)
  await expect.poll(() => row(2)).toBeUndefined()
})

test('a row remembers its state while it is out of sight, and forgets it with its item', async () => {
  row(2)!.querySelector('div')!.click()
  await scroll(8000)
  expect(row(2)).toBeUndefined()
  await scroll(0)
  expect(row(2)!.textContent).toBe('2:1')
  host.items = make(100, 10)
  await settled()
  host.items = make(0, 10)
  await settled()
  expect(row(2)!.textContent).toBe('2:0')
})

test('more is asked for by scrolling alone, once until something changes', async () => {
  host.items = make(0, 8)
  await settled()
  expect(host.asked).toBe(0)

  await scroll(200)
  await scroll(250)
  expect(host.asked).toBe(1)
  handle.value!.resetLoadMore()
  expect(host.asked).toBe(1)
  await scroll(260)
  expect(host.asked).toBe(2)

  host.items = make(0, 12)
  await settled()
  expect(host.asked).toBe(2)
  await scroll(900)
  expect(host.asked).toBe(3)

  // A page that failed: the next gesture asks again, also where nothing is left to scroll.
  await scroll(1e6)
  expect(host.asked).toBe(3)
  await swipe(600, 500)
  expect(host.asked).toBe(4)

  host.items = []
  await settled()
  await swipe(600, 500)
  expect(host.asked).toBe(4)
})

test('a hidden list keeps its place and its peace', async () => {
  await scroll(5000)
  const [shown] = [...document.querySelectorAll('.row')].map((one) => one.textContent)
  const pane = document.querySelector<HTMLElement>('#app')!
  pane.style.display = 'none'
  host.items = [...host.items, ...make(500, 5)]
  await settled()
  pane.style.display = ''
  await settled()
  expect(list().scrollTop).toBe(5000)
  expect(document.querySelector('.row')!.textContent).toBe(shown)
  expect(host.asked).toBe(0)
})

test('pulling refreshes beyond 60 px, also by what scrolls sideways, and closes when the host does not begin', async () => {
  const header = document.querySelector<HTMLElement>('.refresh')!
  await swipe(200, 250)
  expect(host.refreshes).toBe(0)
  await swipe(50, 250)
  expect(host.pulled).toBeGreaterThan(60)
  expect(host.refreshes).toBe(1)
  host.refreshing = true
  await expect.poll(() => header.offsetHeight).toBe(60)
  host.refreshing = false
  await expect.poll(() => header.offsetHeight).toBe(0)
  await swipe(200, 400)
  await expect.poll(() => header.offsetHeight).toBe(60)
  await expect.poll(() => header.offsetHeight, { timeout: 3000 }).toBe(0)
})

interface Fingers {
  send(method: string, options: object): Promise<unknown>
}

async function swipe(from: number, to: number) {
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    (cdp() as unknown as Fingers).send('Input.dispatchTouchEvent', {
      type,
      touchPoints: y === undefined ? [] : [{ x: 100, y }],
    })
  await touch('touchStart', from)
  for (let step = 1; step <= 10; step++) await touch('touchMove', from + ((to - from) * step) / 10)
  await touch('touchEnd')
  await nextTick()
  await settled()
}
