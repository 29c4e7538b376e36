import { beforeAll, beforeEach, expect, test } from 'vitest'
import { defineComponent, h, ref, shallowRef, withDirectives } from 'vue'
import { controls } from '@/kit/controls'
import { pause } from '@/kit/pause'
import { vTouch } from '@/kit/touch'
import { runPages } from '@/testing/pages'
import { drag, touch } from '@/testing/touch'
import { findNearestCellIndex } from './cells'
import { useDragSort } from './useDragSort'

const ROW = 60
const COUNT = 20

const rows = shallowRef<{ id: number }[]>([])
const isEnabled = ref(true)
let events: string[]

/** Twenty rows in a scrolling page, with space for a second finger beside them. */
const List = defineComponent(() => {
  const onMove = (order: { id: number }[], from: number, to: number) => {
    rows.value = order
    events.push(`${from} to ${to}`)
  }
  const { renderItems, touch } = useDragSort(rows, onMove, { isEnabled })
  const row = ({ id }: { id: number }) =>
    h('li', { key: id, style: `height: ${ROW}px`, onClick: () => events.push(`tap on ${id}`) }, `row ${id}`)
  return () =>
    h('div', { class: 'scroller', style: 'height: 100%; overflow: auto' }, [
      withDirectives(h('ul', { style: 'width: 200px' }, renderItems.value.map(row)), [[vTouch, touch]]),
    ])
})

beforeAll(() => runPages({ list: List }, ['list']))
beforeEach(async () => {
  events = []
  isEnabled.value = true
  rows.value = Array.from({ length: COUNT }, (_, id) => ({ id }))
  scroller().scrollTop = 0
  await pause(100)
})

const scroller = () => document.querySelector('.scroller')!
const copies = () => document.querySelectorAll('.is-dragged').length
const drawn = () =>
  [...document.querySelectorAll('ul:first-child li')].map((row) => Number(row.textContent!.slice(4)))
const centreOfRow = (row: number) => (row + 0.5) * ROW

async function dragRow(row: number, y: number) {
  await drag({ x: 100, y: centreOfRow(row) }, { x: 100, y }, { hold: 600, steps: 5 })
  await pause(50)
}
async function release() {
  await touch('touchEnd')
  await expect.poll(copies).toBe(0)
}

test('a row moves to its new place, and the drag does not scroll or tap', async () => {
  await dragRow(1, centreOfRow(3))
  await expect.poll(() => drawn().slice(0, 5)).toEqual([0, 2, 3, 1, 4])
  expect(events).toEqual([])
  await release()
  expect(drawn().slice(0, 5)).toEqual([0, 2, 3, 1, 4])
  expect(events).toEqual(['1 to 3'])
  await dragRow(2, centreOfRow(2))
  await release()
  expect(events, 'a row that is dropped at its old place').toEqual(['1 to 3'])
  expect(scroller().scrollTop).toBe(0)
})

test('near the edge the list scrolls to its end', async () => {
  await dragRow(0, innerHeight - 5)
  const end = scroller().scrollHeight - scroller().clientHeight
  await expect.poll(() => scroller().scrollTop).toBeGreaterThanOrEqual(end - 1)
  await release()
  expect(events).toEqual([`0 to ${COUNT - 1}`])
})

test('a second finger does nothing, and leaving the app drops the row where it is', async () => {
  await dragRow(0, centreOfRow(2))
  const first = { x: 100, y: centreOfRow(2) }
  await touch('touchStart', first, { x: 300, y: 600 })
  for (let y = 600; y > 400; y -= 20) await touch('touchMove', first, { x: 300, y })
  expect([events, copies(), scroller().scrollTop]).toEqual([[], 1, 0])
  controls.raise('hideApp')
  await expect.poll(() => [events, copies()]).toEqual([['0 to 2'], 0])
  await release()
  controls.raise('showApp')
  expect(events).toEqual(['0 to 2'])
})

test('rows can be replaced and deleted during a drag', async () => {
  await dragRow(3, centreOfRow(1))
  rows.value = rows.value.filter(({ id }) => id !== 0).map((row) => ({ ...row }))
  await release()
  expect(drawn().slice(0, 4)).toEqual([1, 3, 2, 4])
  expect(events).toEqual(['2 to 1'])
  await dragRow(1, centreOfRow(4))
  rows.value = rows.value.filter(({ id }) => id !== 3)
  await release()
  expect(drawn().slice(0, 4)).toEqual([1, 2, 4, 5])
  expect(events).toEqual(['2 to 1'])
})

test('turning sorting off during a drag returns the row', async () => {
  await dragRow(0, centreOfRow(2))
  isEnabled.value = false
  await release()
  expect([drawn()[0], events]).toEqual([0, []])
})

test('the cell under the finger is chosen, otherwise the nearest', () => {
  const cells = [new DOMRect(0, 0, 300, 40), new DOMRect(310, 0, 40, 40), new DOMRect(0, 40, 100, 40)]
  const cellAt = (x: number, y: number) => findNearestCellIndex(cells, { x, y })
  expect(cellAt(295, 20), 'in a wide cell, nearer to the centre of a small one').toBe(0)
  expect(cellAt(50, 40), 'on a common border').toBe(0)
  expect(cellAt(50, 500)).toBe(2)
  expect(findNearestCellIndex([], { x: 0, y: 0 })).toBe(-1)
})
