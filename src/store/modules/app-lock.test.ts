import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { beginLongPickerGuard, endPickerGuard, useAppLockStore, withPickerGuard } from './app-lock'

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
})
afterEach(() => vi.useRealTimers())

test('the end of one picker does not end the guard of the next', async () => {
  const lock = useAppLockStore()
  await expect(withPickerGuard(() => Promise.reject(new Error('cancelled')))).rejects.toThrow('cancelled')
  vi.advanceTimersByTime(20_000)
  let close = () => {}
  const second = withPickerGuard(() => new Promise<void>((resolve) => (close = resolve)))
  vi.advanceTimersByTime(20_000)
  expect(lock.isPicking).toBe(true)
  close()
  await second
  vi.advanceTimersByTime(29_999)
  expect(lock.isPicking).toBe(true)
  vi.advanceTimersByTime(1)
  expect([lock.isPicking, lock.consumeSkipNextHideClearToken()]).toEqual([false, false])
})

test('a picker that opens during a long guard does not shorten it', async () => {
  const lock = useAppLockStore()
  await beginLongPickerGuard(() => {})
  lock.notePickerOpening()
  vi.advanceTimersByTime(590_000)
  expect(lock.isPicking).toBe(true)
  endPickerGuard()
  expect(lock.isPicking).toBe(false)
})
