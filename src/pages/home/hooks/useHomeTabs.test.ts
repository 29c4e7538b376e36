import { expect, test } from 'vitest'
import { createApp, defineComponent, h } from 'vue'
import { type HomeTabKey, useTabLifecycle } from '@/hooks/useTabLifecycle'
import type { Pane } from '../panes'
import { useHomeTabs } from './useHomeTabs'

let events: string[] = []
const record = (text: string) => void events.push(text)

const pane = (tab: HomeTabKey) =>
  defineComponent((_, { expose }) => {
    const { onActivated, onDeactivated } = useTabLifecycle(tab)
    onActivated(() => {
      record(`${tab} on`)
      throw new Error('must not stop the other callbacks')
    })
    onDeactivated(() => record(`${tab} off`))
    expose({ resetRefreshState: () => record(`${tab} reset`) } satisfies Pane)
    return () => h('p')
  })

test('the newest of overlapping tab changes wins, and only its callbacks run', async () => {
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
  expect(shownTab.value, 'the tab changes at once').toBe('story')
  const newest = switchHomeTab('keyDay')
  await newest
  storyArrives()
  await slow
  expect(shownTab.value).toBe('keyDay')
  expect(tabs.components.story, 'a tab that was left before it had loaded').toBeUndefined()
  expect(events).toEqual(['moment off', 'keyDay on', 'keyDay reset'])

  events = []
  await Promise.all([switchHomeTab('user'), switchHomeTab('moment'), switchHomeTab('story')])
  await switchHomeTab('story')
  expect(events).toEqual(['keyDay off', 'story on', 'story reset'])

  events = []
  await switchHomeTab('moment')
  await switchHomeTab('moment')
  expect(events).toEqual(['story off', 'moment on', 'moment reset', 'moment reset'])
  app.unmount()
})
