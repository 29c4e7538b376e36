import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '@/kit/storage'
import { isLogoutRestartGuardActive, markLogoutRestartGuard } from './logout-state'
import { readHomePageCache, writeHomePageCache } from './moment/home-page-cache'
import { readHomePage, readMoment } from './moment/records'
import { readStoryDetailCache, writeStoryDetailCache } from './moment/story-cache'
import { savedRoute } from './navigation/start-route'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  storage.keys().forEach(storage.remove)
})

function writeStory() {
  writeStoryDetailCache(readMoment({ id: 'a' }), { source: 'detail', persist: true })
  // A list entry replaces the copy in memory, so that the stored one is read.
  writeStoryDetailCache(readMoment({ id: 'a' }))
}

function saveRoute() {
  storage.set('varnel:startup:restore_url', '/pages/home/index')
  storage.set('varnel:startup:restore_at', String(Date.now()))
}

test('the page before a restart is forgotten after three minutes', () => {
  saveRoute()
  vi.setSystemTime(Date.now() + 181_000)
  expect(savedRoute()).toBe('')
})

test.each<[name: string, write: () => void, read: () => unknown]>([
  ['the home page', () => writeHomePageCache('42', readHomePage({})), () => readHomePageCache('42')],
  ['a story', writeStory, () => readStoryDetailCache('a')],
  ['the page before a restart', saveRoute, savedRoute],
  ['the mark of a logout', markLogoutRestartGuard, isLogoutRestartGuardActive],
])('%s, stored with a time in the future, counts as expired', (_, write, read) => {
  write()
  vi.setSystemTime(Date.now() - 1000)
  expect(read()).toBeFalsy()
  write()
  expect(read()).toBeTruthy()
})
