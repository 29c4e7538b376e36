import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '@/kit/storage'
import { writeScopedCache } from '../cache-scope'
import { writeHomeMomentListCache, writeHomePageCache } from './home-page-cache'
import { forgetMediaSizes, getCachedMediaSize, setCachedMediaSize } from './media-sizes'
import { readMoment, readMomentPage } from './records'
import {
  readStoryDetailCache,
  removeAllCopies,
  removeStoryDetailCache,
  type StoryDetailCacheEntry,
  writeStoryDetailCache,
} from './story-cache'

const DETAIL = { source: 'detail', persist: true } as const
const WEEK = 7 * 24 * 60 * 60 * 1000
const story = (id: string) => readMoment({ id, title: `story ${id}`, like_count: 3, is_like: true })
const signIn = (id: string) => storage.set('user', { token: 't', userInfo: { id } })

beforeEach(() => {
  vi.useFakeTimers()
  signIn('42')
  forgetMediaSizes()
})
afterEach(() => {
  vi.useRealTimers()
  storage.keys().forEach(storage.remove)
})

test('a list entry is returned only if allowed, and never replaces the answer of the service', () => {
  writeStoryDetailCache(story('a'), DETAIL)
  writeStoryDetailCache({ ...story(' a '), title: 'from a list' })
  expect(readStoryDetailCache('a', { allowPrefetch: true })?.title).toBe('from a list')
  expect(readStoryDetailCache('a')?.title).toBe('story a')
  expect(readStoryDetailCache('a')).not.toHaveProperty('like_count')
  removeStoryDetailCache('a')
  expect(readStoryDetailCache('a', { allowPrefetch: true })).toBeUndefined()
})

test('a cached story belongs to its user', () => {
  writeStoryDetailCache(story('b'), DETAIL)
  signIn('43')
  expect(readStoryDetailCache('b')).toBeUndefined()
  signIn('42')
  expect(readStoryDetailCache('b')?.title).toBe('story b')
})

test('nothing of a deleted story stays on the phone, and all others do', () => {
  const page = readMomentPage({ moments: [story('a'), story('b')] })
  writeStoryDetailCache(story('a'), DETAIL)
  writeHomePageCache('42', { featured_moments: page.moments, moment_tags: [], personal_moments: page })
  writeHomeMomentListCache('42', page, { tagId: 'family' })
  for (const key of ['varnelListMomentsSocial_all', 'varnel:settings:collection:all'] as const)
    writeScopedCache(key, '42', page)
  storage.set('SHARE_STORY_DATA', { title: 'story a', content: [] })
  removeAllCopies('a')
  const stored = JSON.stringify(storage.keys().map((key) => storage.get(key as 'user')))
  expect(stored).not.toContain('story a')
  expect(stored.match(/story b/g)).toHaveLength(5)
})

test.each([
  ['a week old', WEEK, {}, true],
  ['older', WEEK + 1, {}, false],
  ['from a list', 0, { source: 'prefetch' }, false],
  ['of another server', 0, { scope: 'elsewhere' }, false],
])('a stored copy that is %s', (name, age, change, isRead) => {
  writeStoryDetailCache(story(name), DETAIL)
  const key = storage.keys().find((key) => key.endsWith(name)) as `varnel:story_detail:${string}`
  storage.set(key, { ...(storage.get(key) as StoryDetailCacheEntry), ...change } as StoryDetailCacheEntry)
  // A list entry replaces the copy in memory, so that the stored one is read.
  writeStoryDetailCache(story(name))
  vi.advanceTimersByTime(age)
  expect(readStoryDetailCache(name) !== undefined).toBe(isRead)
  expect(storage.keys().includes(key)).toBe(isRead)
})

test('the size of a video is read from its record, whatever the fields are called', () => {
  const video = { url: 'https://s/v.mp4', width: 0, cover_width: '720', cover_height: 1280 }
  writeStoryDetailCache(readMoment({ id: 'c', media: { videos: [video] } }))
  const cover = 'https://s/v.mp4?x-tos-process=video/snapshot,t_1000,f_jpg'
  expect(getCachedMediaSize(cover)).toEqual({ width: 720, height: 1280 })
})

test('the sizes of the first pictures of a start are there at the next one, however many were seen later', () => {
  const addresses = Array.from({ length: 420 }, (_, index) => `https://s/${index}.jpg`)
  for (const address of addresses) {
    getCachedMediaSize(address)
    setCachedMediaSize(address, 960, 1280)
  }
  vi.runAllTimers()
  const stored = new Map(storage.get('varnel:media_sizes') || [])
  expect(stored.get(addresses[0]!)).toEqual({ width: 960, height: 1280 })
  expect(stored.has(addresses.at(-1)!)).toBe(true)
  expect(stored.size).toBeLessThan(addresses.length)
})

test('a video whose sides are stored the wrong way round gets its real size, and keeps it', () => {
  const turned = readMoment({
    id: 'd',
    media: { videos: [{ url: 'https://s/d.mp4', width: 1920, height: 1080 }] },
  })
  writeStoryDetailCache(turned)
  setCachedMediaSize('https://s/d.mp4', 1080, 1920)
  writeStoryDetailCache(turned)
  setCachedMediaSize('https://s/d.mp4', 135, 239)
  expect(getCachedMediaSize('https://s/d.mp4')).toEqual({ width: 1080, height: 1920 })
})
