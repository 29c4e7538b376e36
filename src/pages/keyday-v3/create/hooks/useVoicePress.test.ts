import '@/kit/stand-ins'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { controls } from '@/kit/controls'
import { runPages, service, toasts } from '@/testing/pages'
import { useVoicePress, type VoicePress } from './useVoicePress'

const aiText = ref('')
const submitAiText = vi.fn(async () => {})
let voice!: VoicePress

const tell = (typeName: string, text = '') =>
  controls.raise('nativeEvent', { name: 'onAsrEvent', payload: { typeName, data: { result: [{ text }] } } })
const wait = (duration: number) => vi.advanceTimersByTimeAsync(duration)

async function press(): Promise<void> {
  void voice.startVoicePress()
  await wait(50)
  tell('start')
}

beforeEach(async () => {
  controls.reset()
  controls.forget()
  submitAiText.mockClear()
  aiText.value = '周末'
  const host = defineComponent(() => {
    voice = useVoicePress({ aiText, submitAiText, voiceMode: ref('direct'), isPublishing: ref(false) })
    return () => h('p')
  })
  await runPages({ host }, ['host'])
  service.answers = { temp_token: { app_id: 'speech', token: `h.${btoa('{"exp":9999999999}')}.s` } }
  controls.set('permissions.check', { answer: true })
  for (const method of ['start', 'finishTalking', 'cancel'])
    controls.set(`Uni-Asr.${method}`, { silent: true })
  vi.useFakeTimers()
  await press()
})
afterEach(() => {
  vi.useRealTimers()
})

test('a sentence is sent once: by its last words, or without them after a while', async () => {
  tell('partial_result', '聚餐')
  voice.finishVoicePress()
  await wait(1000)
  expect(submitAiText).not.toHaveBeenCalled()
  tell('final_result', '聚餐。')
  tell('stop')
  expect(aiText.value).toBe('周末聚餐。')
  await wait(5000)
  expect(submitAiText).toHaveBeenCalledTimes(1)

  await press()
  tell('partial_result', '带伞')
  voice.finishVoicePress()
  await wait(3300)
  expect(submitAiText).toHaveBeenCalledTimes(2)
})

test('silence sends nothing', async () => {
  voice.finishVoicePress()
  await wait(3300)
  expect([aiText.value, toasts()]).toEqual(['周末', ['未识别到语音内容']])
  expect(submitAiText).not.toHaveBeenCalled()
})

test('the wait for the last words ends with the next press', async () => {
  tell('partial_result', '聚餐')
  voice.finishVoicePress()
  tell('error')
  await press()
  tell('partial_result', '带伞')
  await wait(5000)
  expect(submitAiText).not.toHaveBeenCalled()
  expect(aiText.value).toBe('周末聚餐带伞')
})
