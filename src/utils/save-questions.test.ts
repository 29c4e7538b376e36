import { expect, test, vi } from 'vitest'
import { pause } from '@/kit/pause'
import { runPages } from '@/testing/pages'
import { touch } from '@/testing/touch'
import { confirmOverwriting, confirmSavingAsNew, takeOverChanges } from './save-questions'

const read = (text: string) => ({ title: text[0]!, place: text[1]! })

test.each([
  ['nobody else has changed anything', 'Xb', [], 'ab', 'Xb', true],
  ['another field was changed there', 'Xb', [], 'aY', 'XY', true],
  ['the same was changed differently', 'Xb', [], 'Yb', 'Xb', false],
  ['what was sent has arrived', 'Zb', ['Xb'], 'Xb', 'Zb', true],
  ['what was sent was changed there', 'XY', ['XY'], 'XZ', 'XY', false],
  ['it has not arrived, and a part of it was changed there too', 'XY', ['XY'], 'aY', 'XY', true],
  ['it has not arrived, and another field was changed there', 'Xb', ['Xb'], 'aY', 'XY', true],
  ['a later version has not arrived', 'XZ', ['XY', 'XZ'], 'XY', 'XZ', true],
  ['it has not arrived, and the same was changed there', 'Xb', ['Xb'], 'Yb', 'Xb', false],
])('%s', (_, own, sent, stored, saved, isFree) => {
  const form = read(own)
  const versions = { loaded: read('ab'), sent: sent.map(read), stored: read(stored) }
  expect(takeOverChanges(form, versions, (one) => one)).toBe(isFree)
  expect(form).toEqual(read(saved))
})

test('what another phone changes once more is taken over again, but not over what was sent from here', () => {
  const form = read('Xb')
  const versions = { loaded: read('ab'), sent: [read('Xb')] }
  for (const [stored, saved, isFree] of [
    ['XY', 'XY', true],
    ['XZ', 'XZ', true],
    ['YZ', 'XZ', false],
    ['YW', 'XW', false],
  ] as const) {
    expect(takeOverChanges(form, { ...versions, stored: read(stored) }, (one) => one)).toBe(isFree)
    expect(form).toEqual(read(saved))
  }
})

test('a second, impatient tap on "覆盖" does not answer the question that comes next', async () => {
  await runPages({}, ['home'])
  vi.useFakeTimers({ toFake: ['performance'] })
  const answers: boolean[] = []
  const ask = async (question: () => Promise<boolean>) => void answers.push(await question())
  void ask(confirmOverwriting).then(() => ask(confirmSavingAsNew))
  const button = () => [...document.querySelectorAll('button')].find((one) => one.innerText === '覆盖')
  await expect.poll(button).toBeTruthy()
  const { x, y, width, height } = button()!.getBoundingClientRect()
  for (const count of [1, 1, 2]) {
    await touch('touchStart', { x: x + width / 2, y: y + height / 2 })
    await touch('touchEnd')
    await pause(400)
    expect(answers).toHaveLength(count)
    vi.advanceTimersByTime(600)
  }
  vi.useRealTimers()
})
