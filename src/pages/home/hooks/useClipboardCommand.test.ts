import { beforeAll, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { bus } from '@/kit/bus'
import { clipboard } from '@/kit/clipboard'
import { controls } from '@/kit/controls'
import { allowLayers, closeLayers, openLayer } from '@/kit/layers'
import { navigateTo } from '@/kit/pages'
import { pause } from '@/kit/pause'
import { open, runPages, service, tap } from '@/testing/pages'
import { useClipboardCommand } from './useClipboardCommand'

const home = defineComponent(() => (useClipboardCommand(), () => undefined))
beforeAll(() => runPages({ home }, ['other']))

function comeBack() {
  controls.raise('hideApp')
  bus.emit('app:enter-foreground')
  controls.raise('showApp')
}

test('a copied code is asked about when the sheet has closed; a covered page looks for none', async () => {
  vi.spyOn(clipboard, 'canReadUnasked').mockResolvedValue(true)
  controls.set('clipboard.read', { answer: '' })
  controls.set('clipboard.write', { answer: undefined })
  await open('/home')
  const closeSheet = openLayer({})
  controls.set('clipboard.read', { answer: `VNKEY${'a'.repeat(64)}` })
  comeBack()
  await pause(300)
  expect(document.body.innerText).not.toContain('继承码')
  closeSheet()
  await expect.poll(() => document.body.innerText).toContain('继承码')
  tap('暂不')

  await new Promise<void>((complete) => navigateTo({ url: '/other', complete }))
  comeBack()
  const timers = vi.spyOn(window, 'setTimeout')
  await pause(1000)
  expect(timers.mock.calls.length, 'no look after look').toBeLessThan(4)
})

test('a code stays in the clipboard if the lock closes the question, or the page before the answer', async () => {
  vi.spyOn(clipboard, 'canReadUnasked').mockResolvedValue(true)
  controls.set('clipboard.read', { answer: `VNKEY${'a'.repeat(64)}` })
  let answerLate = (_answer: object) => {}
  service.answers = { check: new Promise((resolve) => (answerLate = resolve)) }
  await open('/home')
  comeBack()
  await expect.poll(() => document.body.innerText).toContain('继承码')
  const write = vi.spyOn(clipboard, 'write')
  allowLayers(() => false)
  closeLayers()
  await expect.poll(() => document.body.innerText).not.toContain('继承码')
  allowLayers(() => true)
  await expect.poll(() => document.body.innerText).toContain('继承码')
  tap('允许')
  await expect.poll(() => service.calls).toContain('check')
  await open('/other')
  answerLate({})
  await pause(100)
  expect(write).not.toHaveBeenCalled()
})

test('who closes the question with the back key is asked again at the next return, not before', async () => {
  vi.spyOn(clipboard, 'canReadUnasked').mockResolvedValue(true)
  controls.set('clipboard.read', { answer: `VNKEY${'a'.repeat(64)}` })
  const write = vi.spyOn(clipboard, 'write').mockClear()
  await open('/home')
  await expect.poll(() => document.body.innerText).toContain('继承码')
  // Away for a moment while the question is open.
  comeBack()
  controls.raise('pressBack')
  await expect.poll(() => document.body.innerText).not.toContain('继承码')
  await pause(500)
  expect(document.body.innerText).not.toContain('继承码')
  expect(write).not.toHaveBeenCalled()

  comeBack()
  await expect.poll(() => document.body.innerText).toContain('继承码')
  tap('暂不')
  await expect.poll(() => write.mock.calls).toEqual([['']])
})
