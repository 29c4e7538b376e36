import { expect, test } from 'vitest'
import { createApp, defineComponent, h } from 'vue'
import { type PagedList as List, usePagedList } from '@/hooks/list/usePagedList'
import { pause } from '@/kit/pause'
import PagedList from './PagedList.vue'

interface Note {
  id: string
}

test('a list that shows gets as many rows as fill it, without any gesture; after a failure it waits for one', async () => {
  let asked = 0
  let isOnline = true
  let take = (_count: number) => {}
  const Page = defineComponent(() => {
    const list = usePagedList<Note>({
      async fetch({ cursor }) {
        asked++
        const first = Number(cursor)
        const items = [0, 1, 2].map((index) => ({ id: `note ${first + index}` }))
        return isOnline ? { items, next: String(first + 3) } : undefined
      },
    })
    take = (count) => list.change((notes) => notes.slice(count))
    const row = ({ item }: { item: Note }) => h('p', { style: 'height: 100px' }, item.id)
    return () => h(PagedList, { list: list as List<unknown> }, { default: row as never })
  })
  document.body.innerHTML = '<div id="app" style="position: fixed; inset: 0; height: 800px"></div>'
  const pane = document.querySelector<HTMLElement>('#app')!
  createApp(Page).mount(pane)
  await expect.poll(() => pane.textContent).toContain('note 8')
  await pause(200)
  expect(asked).toBe(3)

  // As a covered page and a hidden pane are.
  pane.style.contentVisibility = 'hidden'
  take(5)
  await pause(200)
  expect(asked).toBe(3)
  isOnline = false
  pane.style.contentVisibility = ''
  await expect.poll(() => pane.textContent).toContain('加载失败')
  await pause(200)
  expect(asked).toBe(4)
  isOnline = true
  pane.querySelector('button')!.click()
  await expect.poll(() => pane.textContent).toContain('note 14')
  expect(pane.innerText).not.toContain('加载')
})
