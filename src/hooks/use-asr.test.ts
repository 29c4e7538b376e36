import '@/kit/stand-ins'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type EffectScope, effectScope, watch } from 'vue'
import { controls } from '@/kit/controls'
import { runPages, service, toasts } from '@/testing/pages'
import { useAsr } from './use-asr'

const PLUGIN_METHODS = ['init', 'start', 'finishTalking', 'cancel', 'destroy']
const token = (life: number) => `h.${btoa(JSON.stringify({ exp: Date.now() / 1000 + life }))}.s`
const pluginCalls = () =>
  controls
    .records('call')
    .filter(({ name }) => name.startsWith('Uni-Asr.'))
    .map(({ name }) => name.slice('Uni-Asr.'.length))

let scope!: EffectScope
const open = () => scope.run(useAsr)!

/** "partial 明天" */
function tell(event: string): void {
  const [name, text] = event.split(' ')
  const typeName = name === 'partial' || name === 'final' ? `${name}_result` : name
  const payload = { typeName, data: text && { result: [{ text }] } }
  controls.raise('nativeEvent', { name: 'onAsrEvent', payload })
}

beforeAll(() => runPages({}, ['home']))
beforeEach(() => {
  vi.useFakeTimers()
  scope = effectScope()
  service.answers = { temp_token: { app_id: 'speech', token: token(600), cluster_id: 7 } }
  service.calls = []
  controls.reset()
  controls.forget()
  // The tests tell what the plugin reports.
  for (const method of PLUGIN_METHODS.slice(1)) controls.set(`Uni-Asr.${method}`, { silent: true })
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

test.each([
  ['words that are corrected', 'start,partial 明田,partial 明天开', 'final 明天开会。,stop', '明天开会。'],
  ['no last words', 'start,partial 明天', 'stop', '明天'],
  ['a pause', 'start,partial 明天,stop,start,partial 开会', 'final 开会。', '明天开会。'],
  ['last words at a pause', 'start,partial 明田,final 明天，,partial 开', 'final 开会。', '明天，开会。'],
  ['the same after the stop', 'start,partial 明田,stop,final 明天，,start', 'final 开会。', '明天，开会。'],
  ['an error', 'start,partial 明天,error,stop,start,partial 开会', 'final 开会。', '明天开会。'],
  ['a release during a pause', 'start,partial 明天,stop', 'start', '明天'],
  ['words without a start', 'partial 明天,start,partial 明天开会', 'final 明天开会。', '明天开会。'],
])('speech with %s is heard whole', async (_, held, released, expected) => {
  const { status, result, start, stop } = open()
  void start()
  await vi.runAllTimersAsync()
  for (const event of held.split(',')) {
    tell(event)
    await vi.advanceTimersByTimeAsync(10)
  }
  expect(['recording', 'processing']).toContain(status.value)
  stop()
  released.split(',').forEach(tell)
  await vi.advanceTimersByTimeAsync(3000)
  expect(result.value).toBe(expected)
  expect(['success', 'idle']).toContain(status.value)
})

test('errors restart the plugin, ever more rarely and with a new token', async () => {
  void open().start()
  await vi.runAllTimersAsync()
  tell('start')
  const starts = () => pluginCalls().filter((name) => name === 'start').length
  for (const delay of [0, 300, 600]) {
    const before = starts()
    tell('error')
    await vi.advanceTimersByTimeAsync(Math.max(0, delay - 50))
    expect(starts()).toBe(delay ? before : before + 1)
    await vi.advanceTimersByTimeAsync(60)
    expect(starts()).toBe(before + 1)
  }
  expect(service.calls).toHaveLength(3)
})

test('a release before the start records nothing; a page that closes leaves no open microphone', async () => {
  const { status, start, stop } = open()
  void start()
  stop()
  await vi.runAllTimersAsync()
  expect(pluginCalls()).toEqual(['init'])
  void start()
  await vi.runAllTimersAsync()
  stop()
  tell('start')
  expect(status.value).toBe('idle')
  scope.stop()
  expect(pluginCalls()).toEqual(['init', 'start', 'finishTalking', 'cancel', 'cancel', 'destroy'])
})

test('a page below hears nothing of what is said on another one', async () => {
  const [below, above] = [open(), open()]
  for (const { start } of [below, above]) {
    void start()
    await vi.runAllTimersAsync()
    tell('start')
  }
  tell('partial 明天')
  expect([below.result.value, above.result.value]).toEqual(['', '明天'])
})

test.each([
  ['without the plugin', 'Uni-Asr', { missing: true }, 600],
  ['if it does not start', 'Uni-Asr.start', { throws: 'busy' }, 600],
  ['with a token that has run out', 'unused', {}, -1],
])('%s the user is told that speech input failed', async (_, name, behaviour, life) => {
  service.answers = { temp_token: { app_id: 'speech', token: token(life) } }
  controls.set(name, behaviour)
  const { status, result, start, stop } = open()
  // The panels close then, which ends speech input.
  scope.run(() => watch(status, () => status.value === 'error' && stop()))
  void start()
  await vi.runAllTimersAsync()
  expect([status.value, result.value]).toEqual(['error', ''])
  expect(toasts()).toEqual(['语音输入启动失败，请重试'])
})
