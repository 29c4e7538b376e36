/*
 * Drives the navigation helpers through a real page stack mounted in the document, and the guard
 * by itself on a fake clock. The app is started once, so the tests share one stack and depend on
 * their order: each begins with the pages that the one before left open. Since pages open
 * asynchronously, the stack is polled rather than read once.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type Component, createApp, h } from 'vue'
import { runApp } from '@/kit/app'
import { controls } from '@/kit/controls'
import { previewImage } from '@/kit/media'
import { defineRoutes, pageList, reLaunch } from '@/kit/pages'
import PageStack from '@/kit/pages/PageStack.vue'
import { pause } from '@/kit/pause'
import { logoutAndRestart } from '@/utils/logout'
import { markLogoutRestartGuard } from '@/utils/logout-state'
import {
  guardedNavigateTo,
  guardedRedirectTo,
  navigateBackWithFallback,
  resetNavigationLock,
  runNavigationAction,
} from './'

const page = { window: { animation: 'none' as const }, load: async () => ({ render: () => h('p') }) }
/**
 * Its 200 ms of loading leave time for the logout test to act while this page is still opening.
 */
const slowPage = {
  ...page,
  load: () => new Promise<Component>((resolve) => setTimeout(resolve, 200, { render: () => h('p') })),
}
const stack = () => pageList().map(({ route, query }) => [route, ...Object.values(query)].join(' '))

beforeAll(async () => {
  defineRoutes({
    'pages/home/index': page,
    'pages/vault/index': page,
    'pages/search/index': page,
    'pages/location-select/index': slowPage,
    'pages/launch/index': page,
  })
  document.body.innerHTML = '<div id="app"></div>'
  await runApp(
    createApp(() => h(PageStack)),
    '/pages/vault/index',
  )
})

// Without this, a target used by the previous test could still count as a repeat. It empties only
// the lock of the page that is current at that moment.
beforeEach(() => resetNavigationLock())
afterEach(() => vi.useRealTimers())

test('only the first of several quick taps navigates, until that navigation has ended', () => {
  vi.useFakeTimers()
  let end = () => {}
  const move = (target: string) => runNavigationAction('navigateTo', target, (unlock) => (end = unlock))
  const after = (ms: number, target: string) => {
    vi.advanceTimersByTime(ms)
    return move(target)
  }
  expect(move('/a')).toBe(true)
  // Each accepted navigation overwrites `end`, so the callback of the first one is kept for the
  // late call below.
  const endOfFirst = end
  expect(after(300, '/a')).toBe(false)
  expect(after(0, '/b')).toBe(false)
  end()
  expect(after(0, '/a')).toBe(false)
  // The cooldown is measured with performance.now(), so setting the wall clock back must not
  // matter. 300 + 500 ms make 800, which is no longer below the cooldown of 800, and '/a' is
  // accepted again.
  vi.setSystemTime(0)
  expect(after(500, '/a')).toBe(true)
  // This callback belongs to a lock that is already gone, so the new one has to stay: '/b' is
  // refused after 1499 ms and accepted at 1500, when the timeout releases the lock.
  endOfFirst()
  expect(after(1499, '/b')).toBe(false)
  expect(after(1, '/b')).toBe(true)
})

test('a double tap opens one page, which can be opened again as soon as the user is back', async () => {
  expect(guardedNavigateTo({ url: '/pages/search/index' })).toBe(true)
  expect(guardedNavigateTo({ url: '/pages/search/index' })).toBe(false)
  await expect.poll(stack).toEqual(['pages/vault/index', 'pages/search/index'])
  navigateBackWithFallback()
  await expect.poll(stack).toEqual(['pages/vault/index'])
  await pause(50)
  // Coming back has changed the show count of the page, which empties its lock. So the same
  // address is accepted even within the cooldown.
  expect(guardedNavigateTo({ url: '/pages/search/index' })).toBe(true)
  await expect.poll(stack).toEqual(['pages/vault/index', 'pages/search/index'])
  navigateBackWithFallback()
  await expect.poll(stack).toEqual(['pages/vault/index'])
})

test('going back from the only page opens the home page', async () => {
  // With one page in the stack, `pageList().length > delta` is 1 > 1, so the fallback is
  // relaunched instead of going back.
  navigateBackWithFallback()
  await expect.poll(stack).toEqual(['pages/home/index'])
})

test('a logout opens the launch page with nothing above it, even while another page is opening', async () => {
  const isPictureShown = () => document.querySelector('.van-image-preview')?.checkVisibility() ?? false
  void previewImage({ urls: ['/static/splash.png'] })
  await expect.poll(isPictureShown).toBe(true)
  guardedRedirectTo({ url: '/pages/location-select/index' })
  // Only Android restarts the program.
  controls.set('system.platform', { answer: 'ios' })
  logoutAndRestart()
  // Seeing the slow page arrive first proves that the redirect really was under way when the
  // logout came.
  await expect.poll(stack).toContain('pages/location-select/index')
  await expect.poll(stack).toEqual(['pages/launch/index'])
  await expect.poll(isPictureShown).toBe(false)
  controls.reset()
})

test('a second logout within 30 s opens the launch page without another restart', async () => {
  controls.set('app.restart', { answer: undefined })
  controls.forget()
  markLogoutRestartGuard()
  // Uses the unguarded reLaunch and waits for its end, so that the logout starts from a settled
  // page and not in the middle of a navigation.
  await new Promise<void>((complete) => reLaunch({ url: '/pages/vault/index', complete }))
  logoutAndRestart()
  await expect.poll(stack).toEqual(['pages/launch/index'])
  expect(controls.records('call').filter(({ name }) => name === 'app.restart')).toEqual([])
})
