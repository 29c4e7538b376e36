import { expect, test } from 'vitest'
import { createApp, defineComponent, h } from 'vue'
import { type PagedList as List, usePagedList } from '@/hooks/list/usePagedList'
import { pause } from '@/kit/pause'
import PagedList from './PagedList.vue'

interface Note {
  id: string
}

test('a visible list loads until it is full, without a gesture; after an error it waits for one', async () => {
  let callCount = 0
  let isOnline = true
  let removeFirst = (_count: number) => {}
  const Page = defineComponent(() => {
    const list = usePagedList<Note>({
      async fetch({ cursor }) {
        callCount++
        await pause(10)
        const first = Number(cursor)
        const items = [0, 1, 2].map((index) => ({ id: `note ${first + index}` }))
        return isOnline ? { items, next: String(first + 3) } : undefined
      },
    })
    removeFirst = (count) => list.change((notes) => notes.slice(count))
    const row = ({ item }: { item: Note }) => h('p', { style: 'height: 100px' }, item.id)
    return () => h(PagedList, { list: list as List<unknown> }, { default: row as never })
  })
  document.body.innerHTML = '<div id="app" style="position: fixed; inset: 0; height: 800px"></div>'
  const pane = document.querySelector<HTMLElement>('#app')!
  createApp(Page).mount(pane)
  await expect.poll(() => pane.textContent).toContain('note 8')
  await pause(200)
  expect(callCount).toBe(3)

  // Like a covered page or a hidden pane.
  pane.style.contentVisibility = 'hidden'
  removeFirst(5)
  await pause(200)
  expect(callCount).toBe(3)
  isOnline = false
  pane.style.contentVisibility = ''
  await expect.poll(() => pane.textContent).toContain('加载失败')
  await pause(200)
  expect(callCount).toBe(4)
  isOnline = true
  pane.querySelector('button')!.click()
  await expect.poll(() => pane.textContent).toContain('note 14')
  expect(pane.innerText).not.toContain('加载')
})

test('a list that failed without network loads when the network returns, a hidden one when it is shown', async () => {
  let isOnline = false
  const Page = defineComponent(() => {
    const list = usePagedList<Note>({
      fetch: () => Promise.resolve(isOnline ? { items: [{ id: 'note' }] } : undefined),
    })
    return () => h(PagedList, { list: list as List<unknown> }, { default: (() => 'note') as never })
  })
  document.body.innerHTML = '<div style="height: 400px"></div><div style="height: 400px"></div>'
  const [shown, hidden] = [...document.body.querySelectorAll<HTMLElement>('div')]
  for (const pane of [shown!, hidden!]) {
    createApp(Page).mount(pane)
    await expect.poll(() => pane.textContent).toContain('加载失败')
  }
  hidden!.style.display = 'none'
  isOnline = true
  window.dispatchEvent(new Event('online'))
  await expect.poll(() => shown!.textContent).toContain('note')
  expect(hidden!.textContent).toContain('加载失败')
  hidden!.style.display = ''
  await expect.poll(() => hidden!.textContent).toContain('note')
})
