import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EnvConfig } from '@/config/env'
import { storage } from '@/kit/storage'
import { buildCacheScope, type ScopedCacheEntry } from '../cache-scope'
import {
  changeHomeMomentListCaches,
  readHomeMomentListCache,
  readHomePageCache,
  writeHomeMomentListCache,
  writeHomePageCache,
} from './home-page-cache'
import { type MomentPage, readHomePage, readMomentPage } from './records'

const WEEK = 7 * 24 * 60 * 60 * 1000
const page = readMomentPage({ moments: [{ id: 'm1' }], next_cursor: 'c2' })
const home = readHomePage({ moments: [{ id: 'm1' }] })

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  storage.keys().forEach(storage.remove)
})

test('a page is cached for a week, for its user, tag and cursor', () => {
  writeHomeMomentListCache('42', page, { tagId: 't1' })
  vi.advanceTimersByTime(WEEK)
  expect(readHomeMomentListCache('42', { tagId: 't1' })).toEqual(page)
  expect(readHomeMomentListCache('42')).toBeUndefined()
  expect(readHomeMomentListCache('42', { tagId: 't1', cursor: 'c2' })).toBeUndefined()
  expect(readHomeMomentListCache('43', { tagId: 't1' })).toBeUndefined()
  vi.advanceTimersByTime(1)
  expect(readHomeMomentListCache('42', { tagId: 't1' })).toBeUndefined()
  expect(storage.keys()).toEqual([])
})

test('a page that an older version has stored is shown and can be changed', () => {
  writeHomeMomentListCache('42', page)
  const key = storage.keys()[0] as `varnel:home_moment_list:${string}`
  const oldPage = { moments: [{ id: 7, like_count: '3', media: null }] } as unknown as MomentPage
  storage.set(key, { ...(storage.get(key) as ScopedCacheEntry<MomentPage>), data: oldPage })
  const [moment] = readHomeMomentListCache('42')!.moments
  expect(moment).toMatchObject({ id: '7', like_count: 3, media: { image_urls: [], videos: [] } })
  changeHomeMomentListCaches('42', (moments) => moments.filter(({ id }) => id !== '7'))
  expect(readHomeMomentListCache('42')).toEqual({ moments: [], next_cursor: '' })
})

test('a new first page deletes the cached next pages and no others', () => {
  for (const part of [{}, { cursor: 'c2' }, { tagId: 't1', cursor: 'c2' }])
    writeHomeMomentListCache('42', page, part)
  writeHomeMomentListCache('42', page)
  expect(readHomeMomentListCache('42')).toEqual(page)
  expect(readHomeMomentListCache('42', { cursor: 'c2' })).toBeUndefined()
  expect(readHomeMomentListCache('42', { tagId: 't1', cursor: 'c2' })).toEqual(page)
})

test('answers of one server are not used for another', () => {
  writeHomePageCache('42', home)
  const { apiBaseUrl } = EnvConfig
  EnvConfig.apiBaseUrl = 'https://other.invalid'
  expect(readHomePageCache('42')).toBeUndefined()
  EnvConfig.apiBaseUrl = apiBaseUrl
  expect(readHomePageCache('42')).toEqual(home)
})

test('a moment is changed in all cached pages of its user, which keep their age', () => {
  for (const user of ['4', '42']) writeHomeMomentListCache(user, page)
  writeHomeMomentListCache('4', page, { tagId: 't1', cursor: 'c2' })
  vi.advanceTimersByTime(WEEK)
  changeHomeMomentListCaches('4', (moments) => moments.map((moment) => ({ ...moment, title: 'now' })))
  const changed = { ...page, moments: [{ ...page.moments[0]!, title: 'now' }] }
  expect(readHomeMomentListCache('4')).toEqual(changed)
  expect(readHomeMomentListCache('4', { tagId: 't1', cursor: 'c2' })).toEqual(changed)
  expect(readHomeMomentListCache('42')).toEqual(page)
  vi.advanceTimersByTime(1)
  expect(readHomeMomentListCache('4')).toBeUndefined()
})

test.each([
  ['', 'anonymous'],
  ['no json', 'anonymous'],
  [JSON.stringify({ token: 't', userInfo: null }), 'logged-in'],
  [{ token: 't', userInfo: { id: '7' } }, 'uid:7'],
])('with the stored session %j the scope is of %s', (session, user) => {
  storage.set('user', session)
  expect(buildCacheScope().split('|').at(-1)).toBe(user)
  expect(buildCacheScope('42').split('|').at(-1)).toBe('uid:42')
})
