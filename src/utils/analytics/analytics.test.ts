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

test("it is told which pages are opened, but no phone number and no heir's code", async () => {
  await runPages({}, ['pages/login/code', 'pages/inherit-verify/index'])
  trackNavigations()
  await open('/pages/login/code?phone=13800000001')
  await open('/pages/inherit-verify/index?code=heir')
  expect(analytics.getDebugEvents()[0]!.extra).toMatchObject({
    from_full_path: 'pages/login/code?phone=***',
    to_full_path: 'pages/inherit-verify/index?code=***',
  })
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
