import { expect, test, vi } from 'vitest'
import { clipboard } from './clipboard'
import { pause } from './pause'

test('what Safari refuses outside a tap is written with the next one, unless the user has left meanwhile', async () => {
  let isTap = false
  const written: string[] = []
  vi.spyOn(navigator.clipboard, 'writeText').mockImplementation(async (text) => {
    if (!isTap) throw new DOMException('', 'NotAllowedError')
    written.push(text)
  })
  for (const event of ['visibilitychange', 'touchcancel']) {
    const left = clipboard.write('before leaving')
    await pause(10)
    document.dispatchEvent(new Event(event, { bubbles: true }))
    await expect(left).rejects.toThrow('setClipboardData:fail')
  }

  const copied = clipboard.write('after the return')
  await pause(10)
  isTap = true
  document.body.click()
  await copied
  expect(written).toEqual(['after the return'])
})
