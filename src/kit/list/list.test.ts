import { afterEach, beforeEach, expect, test } from 'vitest'
import { type App, type Component, createApp, defineComponent, h, nextTick, reactive, ref } from 'vue'
import { drag, touch } from '@/testing/touch'
import { RecycleList, type RecycleListHandle, RefreshHeader, rowState } from './index'

interface Item {
  id: number
  height: number
}
const makeItems = (from: number, count: number): Item[] =>
  Array.from({ length: count }, (_, at) => ({ id: from + at, height: 60 + ((from + at) % 5) * 40 }))

const parent = reactive({
  ...{ items: [] as Item[], uncheckedCount: 0 },
  ...{ refreshing: false, loadMoreCount: 0, refreshes: 0, pulled: 0 },
})
const handle = ref<RecycleListHandle>()
let app: App

/** Counts its taps, also while it isn't rendered. */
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
const waitForList = async () => {
  for (let count = 0; count < 12; count++) await frame()
}
const list = () => document.querySelector<HTMLElement>('.list')!
const row = (id: number) =>
  [...document.querySelectorAll<HTMLElement>('.row')].find((one) => one.textContent!.startsWith(`${id}:`))
const topOf = (id: number) => row(id)!.getBoundingClientRect().top
const scroll = async (top: number) => {
  list().scrollTop = top
  await waitForList()
}

beforeEach(async () => {
  Object.assign(parent, {
    items: makeItems(0, 200),
    uncheckedCount: 0,
    refreshing: false,
    loadMoreCount: 0,
    refreshes: 0,
    pulled: 0,
  })
  document.body.innerHTML = '<div id="app" style="position: fixed; inset: 0; height: 800px"></div>'
  app = createApp(() =>
    h(
      RecycleList as Component,
      {
        ref: handle,
        items: parent.items,
        uncheckedCount: parent.uncheckedCount,
        loadMoreOffset: 500,
        onLoadMore: () => parent.loadMoreCount++,
      },
      {
        refresh: () =>
          h(
            RefreshHeader,
            {
              refreshing: parent.refreshing,
              onPull: (distance) => (parent.pulled = distance),
              onRefresh: () => parent.refreshes++,
            },
            () => h('p', { style: 'height: 60px' }),
          ),
        header: () => h('h1', { style: 'height: 100px; overflow-x: auto' }),
        default: ({ item }: { item: Item }) => h(Row, { item }),
      },
    ),
  )
  app.mount('#app')
  await waitForList()
})
afterEach(() => app.unmount())

test('more is asked for before rows come into view that may be outdated, and at once if they are in view', async () => {
  parent.uncheckedCount = 150
  await scroll(100)
  expect(parent.loadMoreCount).toBe(0)
  await scroll(6000)
  expect(parent.loadMoreCount).toBe(1)
  parent.uncheckedCount = 198
  await waitForList()
  expect(parent.loadMoreCount).toBe(2)
})

test('only rows near the visible area are rendered, and they always fill it', async () => {
  for (const top of [0, 5000, 12_000, 3000, 1e6]) {
    await scroll(top)
    const rows = [...document.querySelectorAll('.row')].map((one) => one.getBoundingClientRect())
    expect(rows.length).toBeLessThan(40)
    expect(rows[0]!.top).toBeLessThanOrEqual(top ? 0 : 100)
    expect(rows.at(-1)!.bottom).toBeGreaterThanOrEqual(800)
  }
  expect(row(199)).toBeDefined()
})

test('visible rows stay in place when rows above grow, are added or removed', async () => {
  await scroll(4000)
  const [id, top] = [33, topOf(33)]
  parent.items.find((item) => item.id === id - 8)!.height += 300
  await waitForList()
  expect(topOf(id)).toBeCloseTo(top, 0)
  parent.items = [...makeItems(1000, 50), ...parent.items]
  await waitForList()
  expect(topOf(id)).toBeCloseTo(top, 0)
  parent.items.splice(0, 60)
  await waitForList()
  expect(topOf(id)).toBeCloseTo(top, 0)
  expect(parent.loadMoreCount).toBe(0)
})

test.each([1, 50])(
  '%i rows that are added above while another page covers the list move nothing',
  async (count) => {
    // Taller than the steps in which rows are rendered, so that they stay the same ones.
    const tall = (items: Item[]) => items.map((item) => ({ ...item, height: 320 }))
    parent.items = tall(makeItems(300, 200))
    await waitForList()
    await scroll(4000)
    const top = topOf(313)
    const { style } = document.querySelector<HTMLElement>('#app')!
    style.contentVisibility = 'hidden'
    parent.items = [...tall(makeItems(1000, count)), ...parent.items]
    await waitForList()
    parent.items = [...parent.items]
    await waitForList()
    style.contentVisibility = ''
    await waitForList()
    expect(topOf(313)).toBeCloseTo(top, 0)
  },
)

test('a removed row is animated, and the rows below it move up', async () => {
  const [before, after] = [topOf(3), topOf(2)]
  parent.items.splice(2, 1)
  for (let tick = 0; tick < 2; tick++) await nextTick()
  expect(topOf(3)).toBeCloseTo(before, 0)
  expect(row(2)).toBeDefined()
  await expect.poll(() => topOf(3)).toBeCloseTo(after, 0)
  await expect.poll(() => row(2)).toBeUndefined()
})

test('the row below a removed one that began above the visible area takes its place', async () => {
  await scroll(4000)
  const first = [...document.querySelectorAll<HTMLElement>('.row')].find(
    (one) => one.getBoundingClientRect().bottom > 0,
  )!
  const [id, top] = [parseInt(first.textContent!), first.getBoundingClientRect().top]
  expect(top).toBeLessThan(0)
  parent.items = parent.items.filter((item) => item.id !== id)
  await waitForList()
  await Promise.all(document.getAnimations().map(({ finished }) => finished))
  expect(topOf(id + 1)).toBeCloseTo(top, 0)
})

test('a row keeps its state while it is not rendered, until its item is removed', async () => {
  row(2)!.querySelector('div')!.click()
  await scroll(8000)
  expect(row(2)).toBeUndefined()
  await scroll(0)
  expect(row(2)!.textContent).toBe('2:1')
  parent.items = makeItems(100, 10)
  await waitForList()
  parent.items = makeItems(0, 10)
  await waitForList()
  expect(row(2)!.textContent).toBe('2:0')
})

test('only scrolling asks for more, and only once until something changes', async () => {
  parent.items = makeItems(0, 8)
  await waitForList()
  expect(parent.loadMoreCount).toBe(0)

  await scroll(200)
  await scroll(250)
  expect(parent.loadMoreCount).toBe(1)

  parent.items = makeItems(0, 12)
  await waitForList()
  expect(parent.loadMoreCount).toBe(1)
  await scroll(900)
  expect(parent.loadMoreCount).toBe(2)

  // After a failed page the next gesture asks again, even if there is nothing to scroll.
  await scroll(1e6)
  expect(parent.loadMoreCount).toBe(2)
  await swipe(600, 500)
  expect(parent.loadMoreCount).toBe(3)

  parent.items = []
  await waitForList()
  await swipe(600, 500)
  expect(parent.loadMoreCount).toBe(3)
})

test('a hidden list keeps its scroll position and loads nothing', async () => {
  await scroll(5000)
  const { scrollTop } = list()
  const [shown] = [...document.querySelectorAll('.row')].map((one) => one.textContent)
  const pane = document.querySelector<HTMLElement>('#app')!
  pane.style.display = 'none'
  parent.items = [...parent.items, ...makeItems(500, 5)]
  await waitForList()
  pane.style.display = ''
  await waitForList()
  expect(list().scrollTop).toBe(scrollTop)
  expect(document.querySelector('.row')!.textContent).toBe(shown)
  expect(parent.loadMoreCount).toBe(0)
})

test('a pull of more than 60 px refreshes, also on a part that scrolls sideways, and closes if nothing refreshes', async () => {
  const header = document.querySelector<HTMLElement>('.refresh')!
  await swipe(200, 250)
  expect(parent.refreshes).toBe(0)
  await swipe(50, 250)
  expect(parent.pulled).toBeGreaterThan(60)
  expect(parent.refreshes).toBe(1)
  parent.refreshing = true
  await expect.poll(() => header.offsetHeight).toBe(60)
  parent.refreshing = false
  await expect.poll(() => header.offsetHeight).toBe(0)
  await swipe(200, 400)
  await expect.poll(() => header.offsetHeight).toBe(60)
  await expect.poll(() => header.offsetHeight).toBe(0)
})

async function swipe(from: number, to: number) {
  await drag({ x: 100, y: from }, { x: 100, y: to })
  await touch('touchEnd')
  await nextTick()
  await waitForList()
}
