import { expect, test } from 'vitest'
import { createApp, defineComponent, h } from 'vue'
import { type HomeTabKey, useTabLifecycle } from '@/hooks/useTabLifecycle'
import type { Pane } from '../panes'
import { useHomeTabs } from './useHomeTabs'

let told: string[] = []
const hear = (text: string) => void told.push(text)

const pane = (tab: HomeTabKey) =>
  defineComponent((_, { expose }) => {
    const { onActivated, onDeactivated } = useTabLifecycle(tab)
    onActivated(() => {
      hear(`${tab} on`)
      throw new Error('must not keep the others from hearing')
    })
    onDeactivated(() => hear(`${tab} off`))
    expose({ resetRefreshState: () => hear(`${tab} reset`) } satisfies Pane)
    return () => h('p')
  })

test('of overlapping switches the newest wins, and only its pane hears of it', async () => {
  let storyArrives = () => {}
  const story = new Promise<void>((resolve) => (storyArrives = resolve))
  let tabs!: ReturnType<typeof useHomeTabs>
  const host = defineComponent(() => {
    tabs = useHomeTabs(async (tab) => {
      if (tab === 'story') await story
      return pane(tab)
    })
    const draw = ([tab, component]: [string, object]) =>
      h(component, { key: tab, ref: (it) => void (tabs.panes[tab as HomeTabKey] = it as Pane) })
    return () => Object.entries(tabs.components).map(draw)
  })
  const app = createApp(host)
  app.mount(document.createElement('div'))
  const { shownTab, switchHomeTab } = tabs

  const slow = switchHomeTab('story')
  expect(shownTab.value, 'a switch shows at once').toBe('story')
  const newest = switchHomeTab('keyDay')
  await newest
  storyArrives()
  await slow
  expect(shownTab.value).toBe('keyDay')
  expect(told).toEqual(['moment off', 'keyDay on', 'keyDay reset'])

  told = []
  await Promise.all([switchHomeTab('user'), switchHomeTab('moment'), switchHomeTab('story')])
  await switchHomeTab('story')
  expect(told).toEqual(['keyDay off', 'story on', 'story reset'])

  told = []
  await switchHomeTab('moment')
  await switchHomeTab('moment')
  expect(told).toEqual(['story off', 'moment on', 'moment reset', 'moment reset'])
  app.unmount()
})
