import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { storage } from '@/kit/storage'
import { createStores } from '@/store'
import { useSafeVaultStore } from './safe-vault'
import { parseTokenExpiry, useUserStore } from './user'

const NOW = Date.parse('2031-05-01T08:00:00Z')
const jwt = (payload: object | string) =>
  `head.${btoa(typeof payload === 'string' ? payload : JSON.stringify(payload)).replace(/=+$/, '')}.signature`

const restart = () => createApp({}).use(createStores())

beforeEach(() => {
  vi.useFakeTimers({ now: NOW })
  restart()
})
afterEach(() => vi.useRealTimers())

test.each([
  [
    'with a start and an end, only the lifetime between them counts',
    jwt({ iat: 1000, exp: 4600 }),
    NOW + 3_600_000,
  ],
  ['an end without a start is a date', jwt({ exp: 4600 }), 4_600_000],
  ['a token without an end keeps the known one', jwt({ sub: 'me' }), 5],
  ['so does a token with two parts', 'a.b', 5],
  ['an unreadable token has no end', jwt('no json'), 0],
  ['an empty token has no end', '', 0],
])('%s', (_, token, expiresAt) => {
  expect(parseTokenExpiry(token, 5)).toBe(expiresAt)
})

test('a session survives a restart, and a logout deletes all of it', async () => {
  const user = useUserStore()
  const token = jwt({ iat: 1, exp: 61 })
  user.setTokens(token, 'refresh')
  user.setUserInfo({ id: 7 as unknown as string, username: '林小满' })
  storage.set('varnelGetUserProfile_7_' as 'SHARE_STORY_DATA', {} as never)
  await nextTick()
  restart()
  const restored = useUserStore()
  expect({ ...restored.$state }).toMatchObject({
    token,
    refreshToken: 'refresh',
    userInfo: { id: '7', username: '林小满' },
    expiresAt: NOW + 60_000,
  })

  useSafeVaultStore().setSafeBoxToken('vault')
  restored.setInheritToken('heir')
  storage.set('varnel:inherit:mode', 'true')
  restored.logout()
  await nextTick()
  const empty = '{"token":"","refreshToken":"","userInfo":null,"expiresAt":0}'
  expect([storage.get('user'), storage.get('varnel-user')]).toEqual([empty, empty])
  expect([restored.inheritToken, storage.get('varnel:inherit:mode')]).toEqual(['', ''])
  expect(storage.keys().filter((key) => key.startsWith('varnelGetUserProfile_'))).toEqual([])
  expect(useSafeVaultStore().safeBoxToken).toBe('')
})
