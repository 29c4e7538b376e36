import './stand-ins'
import { afterEach, expect, test, vi } from 'vitest'
import { askPlugin, tellPlugin } from './ask-plugin'
import { controls } from './controls'

afterEach(() => {
  controls.reset()
  vi.useRealTimers()
})

test.each([
  ['is missing', 'Umeng-Push', { missing: true }],
  ['cannot be loaded', 'Umeng-Push', { throws: 'no such class' }],
  ['lacks the method', 'Umeng-Push.setBadge', { missing: true }],
  ['throws', 'Umeng-Push.setBadge', { throws: 'not ready' }],
  ['answers null', 'Umeng-Push.setBadge', { answer: null }],
  ['is silent', 'Umeng-Push.setBadge', { silent: true }],
  ['answers too late', 'Umeng-Push.setBadge', { delay: 10_001 }],
])('a plugin that %s has no answer', async (_, name, behaviour) => {
  vi.useFakeTimers()
  controls.set(name, behaviour)
  const answer = askPlugin('Umeng-Push', 'setBadge', [3])
  await vi.runAllTimersAsync()
  expect(await answer).toBeUndefined()
  expect(() => tellPlugin('Umeng-Push', 'onAppStart')).not.toThrow()
})

test('a plugin that waits for the user has no time limit', async () => {
  vi.useFakeTimers()
  controls.set('biometric-auth.authenticate', { delay: 600_000, answer: { success: true } })
  const answer = askPlugin('biometric-auth', 'authenticate', [undefined], Infinity)
  await vi.runAllTimersAsync()
  expect(await answer).toEqual({ success: true })
})
