import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { controls } from '@/kit/controls'
import { storage } from '@/kit/storage'
import { useUserStore } from '@/store/modules/user'
import { open, runPages, service, tap } from '@/testing/pages'
import { getMomentEditorDraftKey, type MomentEditorDraft } from '@/utils/moment/editor-draft'
import AccountPage from './security.vue'

const ACCOUNT = 'pages/user/settings/security'

beforeAll(async () => {
  await runPages({ [ACCOUNT]: AccountPage }, ['pages/launch/index'])
  // It would load the test again.
  controls.set('app.restart', { answer: undefined })
})
afterEach(() => vi.useRealTimers())

test('an account can be closed only after two questions and five seconds', async () => {
  useUserStore().setToken('token')
  const draftKey = getMomentEditorDraftKey(false, true)
  storage.set(draftKey, { content: 'begun with photos' } as MomentEditorDraft)
  await open(`/${ACCOUNT}`)
  tap('注销账号')
  await expect.poll(() => document.body.textContent).toContain('继续注销')
  vi.useFakeTimers()
  tap('继续注销')
  await vi.advanceTimersByTimeAsync(4000)
  tap('确认注销(1s)')
  const closings = () => service.calls.filter((name) => name === 'close')
  expect(closings()).toEqual([])

  await vi.advanceTimersByTimeAsync(1000)
  tap('确认并注销')
  await vi.advanceTimersByTimeAsync(100)
  expect([closings(), useUserStore().token]).toEqual([['close'], 'token'])
  expect(storage.get(draftKey)).not.toBe('')

  // The service had refused. Now it agrees.
  service.answers = { close: {} }
  tap('注销账号')
  await vi.advanceTimersByTimeAsync(400)
  tap('继续注销')
  await vi.advanceTimersByTimeAsync(5000)
  tap('确认并注销')
  await vi.advanceTimersByTimeAsync(100)
  vi.useRealTimers()
  await expect.poll(() => [useUserStore().token, storage.get(draftKey)]).toEqual(['', ''])
})
