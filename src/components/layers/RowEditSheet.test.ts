import { expect, test } from 'vitest'
import { defineComponent, h, shallowRef } from 'vue'
import { pause } from '@/kit/pause'
import { open, runPages, tap } from '@/testing/pages'
import { drag, touch } from '@/testing/touch'
import type { RequestResult } from '@/utils/request'
import RowEditSheet from './RowEditSheet.vue'

const items = ['家人', '工作', '朋友'].map((name) => ({ id: name, name }))
const succeed = async (): Promise<RequestResult> => [undefined, {}]
const shownItems = shallowRef(items)
const sortedTo: string[] = []
const home = defineComponent(
  () => () =>
    h(RowEditSheet<(typeof items)[number]>, {
      modelValue: true,
      items: shownItems.value,
      noun: '分类',
      title: '分类',
      consequence: '',
      save: succeed,
      remove: async () => true,
      sort: (ids) => (sortedTo.push(ids.join()), succeed()),
    }),
)

const names = () => [...document.querySelectorAll('.name')].map(({ textContent }) => textContent).join()
const openRows = () => document.querySelectorAll('.swipe-row.is-open').length
const handle = (row: number) => {
  const { x, y, width, height } = document.querySelectorAll('.handle')[row]!.getBoundingClientRect()
  return { x: x + width / 2, y: y + height / 2 }
}

test('with a row swiped open, a long press only closes it', async () => {
  await runPages({ home }, ['other'])
  await open('/home')
  // A busy machine needs long to slide the sheet up.
  const sheet = document.querySelector('.content')!
  await expect.poll(() => sheet.getBoundingClientRect().bottom).toBe(innerHeight)
  tap('编辑')
  await expect.poll(() => document.querySelectorAll('.handle').length).toBe(3)

  async function press(to: number) {
    await drag(handle(1), handle(to), { hold: 600 })
    await touch('touchEnd')
    await pause(300)
  }
  async function swipe() {
    const { x, y } = handle(0)
    await drag({ x, y }, { x: x - 150, y })
    await touch('touchEnd')
    return openRows()
  }
  for (const to of [1, 2]) {
    // On a busy machine the first move may come too late: then it's a long press.
    await expect.poll(swipe).toBe(1)
    await press(to)
    expect([names(), openRows(), document.querySelector('input')]).toEqual(['家人,工作,朋友', 0, null])
  }
  await press(2)
  await expect.poll(names).toBe('家人,朋友,工作')
})

test('an order that another phone has changed meanwhile stays, unless the user sorts', async () => {
  shownItems.value = items
  await open('/home')
  tap('编辑')
  shownItems.value = items.toReversed()
  await expect.poll(names).toBe('朋友,工作,家人')
  tap('完成')
  await expect.poll(() => document.querySelectorAll('.handle').length).toBe(0)
  expect(sortedTo).toEqual([])
})
