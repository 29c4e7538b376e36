import { expect, test } from 'vitest'
import { controls } from '@/kit/controls'
import { storage } from '@/kit/storage'
import { open, runPages } from '@/testing/pages'
import { trackNavigations } from '../interceptors'
import { analytics } from '.'
import { normalizeEventName } from './event-name'

test.each([
  ['navigationAction', 'techNavigationAction'],
  ['  user_login-success ', 'techUserLoginSuccess'],
  ['OAIDModule', 'techOaidmodule'],
  ['page2View', 'techPage2View'],
  ['3dTouch', 'tech3dTouch'],
  ['tech stuff', 'tech stuff'],
  ['Tech talk', 'techTechTalk'],
  ['重要日子', 'techUnknownEvent'],
  ['', 'techUnknownEvent'],
])('the event "%s" is sent as %s', (name, sent) => {
  expect(normalizeEventName(name)).toBe(sent)
})

test('the latest 200 events can be read, with the properties of their callers', () => {
  analytics.login('7')
  for (let count = 0; count <= 200; count++) {
    analytics.trackPageView('home', 'pages/home/index', { count, missing: undefined, empty: null })
  }
  const events = analytics.getDebugEvents()
  expect(events).toHaveLength(200)
  expect(events.at(-1)!.extra.count).toBe(1)
  expect(events[0]).toMatchObject({ event_name: 'techPageViewHome', event_type: 'page_view', user_id: '7' })
  expect(events[0]!.extra).toEqual({
    original_event_name: 'techPageViewHome',
    event_type: 'page_view',
    page_name: 'home',
    page_path: 'pages/home/index',
    count: 200,
    empty: null,
  })
})

test('a name ends its latest mark, and each mark ends once', () => {
  const first = analytics.startPerformance('load', { from: 'start' })
  expect(analytics.endPerformance('load', { ok: true })).toBeGreaterThanOrEqual(0)
  expect(analytics.getDebugEvents()[0]!.extra).toMatchObject({ from: 'start', ok: true })
  analytics.clearDebugEvents()
  expect(analytics.endPerformance(first)).toBe(0)
  expect(analytics.getDebugEvents()).toEqual([])
})

test('it is told which pages are opened, but neither codes nor what the user has written', async () => {
  const days = 'pages/keyday-v3/edit/index'
  await runPages({}, ['pages/login/code', 'pages/inherit-verify/index', 'pages/vault/index', days])
  trackNavigations()
  const openedPath = async (url: string) => {
    await open(url)
    return analytics.getDebugEvents()[0]!.extra.to_full_path
  }
  expect(await openedPath('/pages/login/code?phone=13800000001')).toBe('pages/login/code?phone=***')
  expect(await openedPath('/pages/inherit-verify/index?code=heir')).toBe(
    'pages/inherit-verify/index?code=***',
  )
  const query = `text=doctor&title=${encodeURIComponent('复查，别告诉妈妈')}&categoryId=k-7&isPrivate=1`
  expect(await openedPath(`/${days}?${query}`)).toBe(`${days}?text=***&title=***&categoryId=k-7&isPrivate=1`)
  await open('/pages/login/code')
  expect(analytics.getDebugEvents()[0]!.extra.from_full_path).toContain('text=***&title=***')
  expect(await openedPath('/pages/vault/index?name=passport')).toBe('pages/vault/index')
  expect(await openedPath(`/${days}?keyword=divorce&redirect=/${days}%3Ftext%3Ddoctor`)).toBe(
    `${days}?keyword=***&redirect=/${days}`,
  )
})

test('nothing is collected or sent after the consent was withdrawn', () => {
  const countStored = () => storage.keys().filter((key) => key.startsWith('analytics_event:')).length
  storage.set('varnel:privacy:consent', 'true')
  analytics.track('agreed')
  expect(countStored()).toBe(1)
  storage.remove('varnel:privacy:consent')
  analytics.track('withdrawn')
  expect(countStored()).toBe(1)
  controls.forget()
  controls.raise('showApp')
  controls.raise('hideApp')
  expect(controls.records('call').filter(({ name }) => name === 'events-client.deliver')).toEqual([])
})
