import { IDEMPOTENCY_KEY } from '@contract/envelope'
import { afterEach, expect, test, vi } from 'vitest'
import { sendOnce } from './once'
import { NO_ANSWER } from './options'

afterEach(() => void vi.useRealTimers())

test('the same words keep their key for five minutes after the last try, however long that took', async () => {
  vi.useFakeTimers()
  const keys: unknown[] = []
  const pass = (minutes: number) => vi.setSystemTime(Date.now() + minutes * 60_000)
  /** Without an answer, while the phone sleeps. */
  const say = (minutesAsleep: number) =>
    sendOnce(
      { url: 'moment/comment/create', data: { content: '好看' }, isShowToast: true },
      async ({ header }) => {
        keys.push(header![IDEMPOTENCY_KEY])
        pass(minutesAsleep)
        return [{ code: NO_ANSWER, message: '' }, undefined]
      },
    )
  await say(10)
  pass(4)
  await say(10)
  pass(4)
  await say(0)
  expect(new Set(keys).size).toBe(1)
  pass(5)
  await say(0)
  expect(new Set(keys).size).toBe(2)
})
