import { afterEach, beforeEach, expect, test } from 'vitest'
import { type EffectScope, effectScope } from 'vue'
import { controls } from '@/kit/controls'
import { pause } from '@/kit/pause'
import { standIn } from '@/kit/plugins'
import { type AnimationStep, useAnimation } from './use-animation'

let scope: EffectScope
let animation: ReturnType<typeof useAnimation>
/** "a A": step a has started and has ended. */
let events: string[]
let running: (() => void)[]

standIn('animation', () => ({
  transition(_, { styles }, answer) {
    events.push(String(styles.transform))
    running.push(answer!)
  },
}))

const tell = (event: string) => () => void events.push(event)
const steps = (names: string): AnimationStep[] =>
  [...names].map((name) => ({ styles: { transform: name }, onComplete: tell(name.toUpperCase()) }))

async function endRunningSteps(times = 1) {
  for (; times > 0; times--) {
    for (const end of running.splice(0)) end()
    await pause(0)
  }
}

beforeEach(() => {
  events = []
  running = []
  scope = effectScope()
  animation = scope.run(() => useAnimation(document.body))!
})
afterEach(() => {
  scope.stop()
  controls.reset()
})

test.each([
  ['goes on', () => {}, 'a A b B c C done'],
  ['is stopped', () => animation.stopAnim(), 'a A b'],
  ['closes with its component', () => scope.stop(), 'a A b'],
  ['is replaced', () => void animation.runKeyframes(steps('xy'), false, tell('new')), 'a A b x X y Y new'],
  ['runs beside a single step', () => void animation.runAnim(steps('x')[0]!), 'a A b x B X c C done'],
])('a sequence that %s during its second step', async (_, act, expected) => {
  const sequence = animation.runKeyframes(steps('abc'), false, tell('done'))
  await endRunningSteps()
  act()
  await endRunningSteps(4)
  await sequence
  expect(events.join(' ')).toBe(expected)
})

test('a loop runs until it is stopped', async () => {
  const loop = animation.runKeyframes(steps('ab'), true, tell('done'))
  await endRunningSteps(3)
  animation.stopAnim()
  await endRunningSteps(2)
  await loop
  expect(events.join(' ')).toBe('a A b B a A b')
})

test('a loop that can move nothing ends', async () => {
  controls.set('animation.transition', { throws: 'no such element' })
  await animation.runKeyframes(steps('ab'), true, tell('done'))
  expect(events).toEqual([])
})
