import { getCurrentScope, onScopeDispose, ref } from 'vue'
import { askPlugin, tellPlugin } from '@/kit/ask-plugin'
import { runAndLog } from '@/kit/errors'
import { nativeEvents, plugin } from '@/kit/plugins'
import { listOf, record, text } from '@/utils/answers'
import { call } from '@/utils/request'
import { toastHelper } from '@/utils/toast'

/** "success": the last words have come. "error": speech input couldn't be started. */
type AsrStatus = 'idle' | 'recording' | 'processing' | 'success' | 'error'

const PLUGIN = 'Uni-Asr'
const EVENT = 'onAsrEvent'
const FINAL_RESULT_TIMEOUT = 3000
/** After an error the plugin is started again: first at once, then after 300 ms, 600 ms … */
const RESTART_DELAY_STEP = 300
const MAX_RESTART_DELAY = 3000

const fetchSpeechToken = () =>
  call('asr/temp_token', {}, { isShowToast: false }, record({ app_id: text, token: text, cluster_id: text }))

const readEvent = record({ typeName: text, data: wordsIn })
const readWords = record({ result: listOf(record({ text })) })

/** Some phones send the data as JSON text. */
function wordsIn(data: unknown): string {
  try {
    return readWords(typeof data === 'string' ? JSON.parse(data) : data).result[0]?.text ?? ''
  } catch {
    return ''
  }
}

/** All pages share one plugin. It belongs to the last one that has initialised it. */
let owner: object | undefined

/**
 * Turns speech into text. Ask for the permission "record" before `start`. `result` is all that was said since then;
 * after `stop` its last words still come, `cancel` drops everything.
 */
export function useAsr() {
  const self = {}
  const scope = getCurrentScope()!
  const status = ref<AsrStatus>('idle')
  const result = ref('')
  /** "finishing": the user has stopped, and the last words are still to come. */
  let phase: 'off' | 'listening' | 'finishing' = 'off'
  /** Changes with each phase: what began before it has no effect any more. */
  let run = 0
  /** What comes before the words that the plugin still corrects. */
  let finishedText = ''
  let isRestarting = false
  let errorCount = 0
  /** While listening the next restart, while finishing the end of the wait. */
  let timer: ReturnType<typeof setTimeout> | undefined
  let opening: Promise<boolean> | undefined
  let finished = Promise.resolve()
  let finish = () => {}

  function enter(next: typeof phase): void {
    clearTimeout(timer)
    finish()
    run++
    phase = next
    isRestarting = false
    errorCount = 0
  }

  function clear(next: typeof phase): void {
    enter(next)
    finishedText = ''
    result.value = ''
    status.value = 'idle'
  }

  function settle(): void {
    enter('off')
    status.value = result.value ? 'success' : 'idle'
  }

  const cancelPlugin = () => tellPlugin(PLUGIN, 'cancel') || tellPlugin(PLUGIN, 'stop')

  function releasePlugin(): void {
    if (owner !== self) return
    cancelPlugin()
    tellPlugin(PLUGIN, 'destroy')
    owner = undefined
  }

  async function openPlugin(): Promise<boolean> {
    if (owner === self) return true
    if (!plugin(PLUGIN)) return false
    const [, answer] = await fetchSpeechToken()
    if (!answer?.app_id || !answer.token || !scope.active) return false
    owner = self
    const request = {
      appId: answer.app_id,
      token: /^(Jwt|Bearer);/.test(answer.token) ? answer.token : `Jwt; ${answer.token}`,
      cluster: answer.cluster_id,
      uid: `user_${Math.random().toString(36).slice(2, 9).padEnd(7, '0')}`,
    }
    const isOpen = (await askPlugin(PLUGIN, 'init', [request]))?.success ?? false
    if (!isOpen && owner === self) owner = undefined
    return isOpen
  }

  function ensurePlugin(): Promise<boolean> {
    opening ??= openPlugin().finally(() => (opening = undefined))
    return opening
  }

  async function start(): Promise<void> {
    if (phase === 'listening') return
    // Its last words would stand in the new text.
    if (phase === 'finishing' || status.value !== 'idle') releasePlugin()
    clear('listening')
    const ownRun = run
    const isReady = await ensurePlugin()
    if (run !== ownRun || (isReady && tellPlugin(PLUGIN, 'start'))) return
    enter('off')
    status.value = 'error'
    toastHelper.showToast({ title: '语音输入启动失败，请重试' })
  }

  function restart(delay = 0): void {
    isRestarting = true
    clearTimeout(timer)
    timer = setTimeout(startAgain, delay)
  }

  async function startAgain(): Promise<void> {
    const ownRun = run
    // The token may have run out.
    if (errorCount > 1) releasePlugin()
    const isReady = await ensurePlugin()
    if (run === ownRun && !(isReady && tellPlugin(PLUGIN, 'start'))) restartAfterError()
  }

  function restartAfterError(): void {
    restart(Math.min(errorCount * RESTART_DELAY_STEP, MAX_RESTART_DELAY))
    errorCount++
  }

  function finishTalking(): void {
    if (owner !== self || opening) return settle()
    enter('finishing')
    finished = new Promise((resolve) => (finish = resolve))
    timer = setTimeout(settle, FINAL_RESULT_TIMEOUT)
    if (!tellPlugin(PLUGIN, 'finishTalking')) tellPlugin(PLUGIN, 'stop')
  }

  /** Resolves when the last words have come, or none will come any more. */
  function stop(): Promise<void> {
    if (phase === 'listening') finishTalking()
    return finished
  }

  function cancel(): void {
    clear('off')
    if (owner === self) cancelPlugin()
  }

  function showWords(words: string): void {
    errorCount = 0
    result.value = finishedText + words
    status.value = 'processing'
  }

  /** The order of events differs between phones, above all around a pause. */
  const reactions: Partial<Record<string, (words: string) => void>> = {
    start() {
      if (phase !== 'listening') {
        if (phase === 'finishing') settle()
        cancelPlugin()
        return
      }
      if (isRestarting) finishedText = result.value
      isRestarting = false
      status.value = 'recording'
    },
    partial_result(words) {
      if (phase === 'listening' && words) showWords(words)
    },
    final_result(words) {
      if (phase === 'off' || !words) return
      showWords(words)
      finishedText = result.value
      if (phase === 'finishing') settle()
    },
    stop() {
      if (phase === 'off') status.value = 'idle'
      else if (phase === 'finishing') status.value = result.value ? 'processing' : status.value
      else if (!isRestarting) restart()
    },
    error() {
      if (phase === 'listening') return restartAfterError()
      enter('off')
      status.value = 'idle'
    },
  }

  function onEvent(event: unknown): void {
    const { typeName, data } = readEvent(event)
    if (owner === self) reactions[typeName]?.(data)
  }
  runAndLog(() => nativeEvents()?.addEventListener?.(EVENT, onEvent))

  onScopeDispose(() => {
    enter('off')
    releasePlugin()
    runAndLog(() => nativeEvents()?.removeEventListener?.(EVENT, onEvent))
  })

  return { status, result, start, stop, cancel }
}
