import type { BindingEvent, BindRequest } from '@contract/shell'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type EffectScope, effectScope } from 'vue'
import { standIn } from '@/kit/plugins'
import { useGestureBinding } from './useGestureBinding'

let scope: EffectScope
let binding: ReturnType<typeof useGestureBinding>
/** What the module was asked for, and which handlers ran. */
let events: string[]
let request: BindRequest
let report: (event: BindingEvent) => void

standIn('gesture-binding', () => ({
  bind(asked, answer) {
    request = asked
    report = answer
    events.push(`bind ${asked.eventType}`)
    return { token: 'token' }
  },
  unbind: ({ eventType }) => void events.push(`unbind ${eventType}`),
}))

beforeEach(() => {
  events = []
  scope = effectScope()
  binding = scope.run(() => useGestureBinding(document.body))!
})
afterEach(() => scope.stop())

/** Handlers that tell their name and the numbers and texts that they get. */
const handlers = (names: string) => {
  const tell = (name: string) => [
    name,
    (...args: unknown[]) =>
      void events.push([name, ...args.filter((value) => typeof value !== 'object')].join(' ')),
  ]
  return Object.fromEntries(names.split(' ').map(tell)) as Record<string, () => void>
}

test.each([
  ['start', 'onEvent, early, onStart'],
  ['fail', 'onEvent, onCancel'],
  ['interceptor', 'onEvent, onIntercept'],
  ['pinch', 'onEvent, onUnknownState pinch'],
  ['', 'onEvent'],
])('the state "%s" reaches %s', (state, expected) => {
  const all = handlers('onEvent onStart onMove onTurn onEnd onCancel onExit onIntercept onUnknownState early')
  binding.bind({ eventType: 'pan', props: [] }, { ...all, onState: { start: all.early! } })
  report({ state })
  expect(events.slice(1).join(', ')).toBe(expected)
})

test('a pan that ends without a place ends where it was last, and the next one begins anew', () => {
  binding.bindPan(handlers('onStart onMove onEnd onCancel onExit'))
  expect(request.anchor).toBe(document.body)
  report({ state: 'start' })
  report({ state: 'move', deltaX: 3, deltaY: 4 })
  report({ state: 'fail', velocityX: 50, velocityY: 60 })
  report({ state: 'start' })
  report({ state: 'end', velocityX: 0, velocityY: 0 })
  expect(events.slice(1).join(', ')).toBe(
    'onStart, onMove 3 4, onEnd 3 4 50 60, onCancel 3 4 50 60, onStart, onEnd 0 0 0 0',
  )
})

test('a new binding takes the place of the former one, a pan of nothing does not', () => {
  binding.bindPan({ onEnd: () => void binding.runTiming([], 100) })
  expect(binding.bindPan({ anchor: '.missing' })).toBeUndefined()
  report({ state: 'end' })
  scope.stop()
  expect(binding.bindPan({})).toBeUndefined()
  expect(events).toEqual(['bind pan', 'unbind pan', 'bind timing', 'unbind timing'])
})

test.each([
  [{ duration: 180 }, 't>180', 0.5],
  [{ duration: 60 }, 't>60', 1],
  [{ duration: -5 }, 't>0', 0],
  [{ duration: 180, exitExpression: 't>99' }, 't>99', 0.5],
])('a timing run with %o ends at %s', async (options, exitExpression, progress) => {
  const run = binding.runTiming({ ...options, ...handlers('onStart onUpdate onEnd onExit onComplete') })
  expect(request).toMatchObject({ exitExpression })
  report({ state: 'start' })
  report({ t: 90 })
  report({ state: 'exit', t: 180 })
  expect(await run).toEqual({ state: 'exit', t: 180 })
  expect(events.slice(1).join(', ')).toBe(`onStart, onUpdate ${progress} 90, onExit, onComplete`)
})
