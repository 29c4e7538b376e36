import { afterEach, expect, test, vi } from 'vitest'
import { touch } from '@/testing/touch'
import { beginRemoval } from './double-tap'
import { pause } from './pause'

afterEach(() => void vi.useRealTimers())

test('a slow double tap removes one entry', async () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  document.body.innerHTML = '<button style="position: fixed; inset: 0; width: 100%">×</button>'
  const removals: boolean[] = []
  document.querySelector('button')!.onclick = () => removals.push(beginRemoval())
  for (const _tap of ['first', 'second']) {
    await touch('touchStart', { x: 200, y: 400 })
    vi.advanceTimersByTime(300)
    await touch('touchEnd')
    await pause(100)
    vi.advanceTimersByTime(200)
  }
  expect(removals).toEqual([true, false])
})
