import type { AiWritingEvent, AiWritingRequest, AiWritingType } from '@contract/ai-writing'
import { useIntervalFn } from '@vueuse/core'
import { onScopeDispose, type Ref, ref } from 'vue'
import { EnvConfig } from '@/config/env'
import { logger } from '@/kit/log'
import { connect, type Socket } from '@/kit/socket'
import { useUserStore } from '@/store/modules/user'
import { htmlToPlainText } from '@/utils/moment/plain-text'
import { stripLoneSurrogates } from '@/utils/text'
import { toastHelper } from '@/utils/toast'

const TYPING_PAUSE = 30
const log = logger('[AiWriting]')

/** "broken": stopped by the user, or by the connection. */
type Stage = 'closed' | 'running' | 'finished' | 'broken'

const CUT_TAG_OR_EMOJI = /^(?:<(?:[a-z/!][^>]*)?|[\ud800-\udbff])$/i
const PIECE = /^(?:<[a-z/!][^>]*>|[^<\p{Cs}]{1,2}|[^])/iu

/** The next characters to type: two, or a whole tag; '' while the rest of a tag or emoji is missing. */
export function nextPiece(waiting: string, isComplete: boolean): string {
  if (!isComplete && CUT_TAG_OR_EMOJI.test(waiting)) return ''
  return PIECE.exec(waiting)?.[0] ?? ''
}

/**
 * The service rewrites the text while the user watches. Until he accepts it, the new text stands in `written` only:
 * the text itself doesn't change.
 */
export function useAIPopup(text: Ref<string>) {
  const user = useUserStore()
  const stage = ref<Stage>('closed')
  const action = ref<AiWritingType>('polish')
  /** Undefined before the first characters, and after the user has stopped the service. */
  const written = ref<string>()
  let run = 0
  let socket: Socket | undefined
  /** False if the last connection never opened: the service may have ended the token early. */
  let hasConnected = true
  /** With its markup. */
  let typed = ''
  let waiting = ''
  let isComplete = false

  const typing = useIntervalFn(typeNext, TYPING_PAUSE, { immediate: false })

  function typeNext(): void {
    const piece = nextPiece(waiting, isComplete)
    waiting = waiting.slice(piece.length)
    typed += piece
    if (piece) written.value = stripLoneSurrogates(htmlToPlainText(typed, true))
    else if (isComplete && written.value?.trim()) end('finished')
    else if (isComplete) fail()
  }

  function end(next: Stage): void {
    run++
    typing.pause()
    socket?.close()
    socket = undefined
    stage.value = next
  }

  async function start(chosen = action.value): Promise<void> {
    end('running')
    action.value = chosen
    written.value = undefined
    typed = waiting = ''
    isComplete = false
    const ownRun = run
    if (user.isTokenExpiring() || !hasConnected) await user.silentRefresh()
    if (run !== ownRun) return
    const query = new URLSearchParams({ token: user.token && `Bearer ${user.token}`, type: chosen })
    const request: AiWritingRequest = { content: text.value.trim(), type: chosen }
    hasConnected = false
    socket = connect(`${EnvConfig.wsUrl}?${query}`, {
      open() {
        hasConnected = true
        socket?.send(JSON.stringify(request))
      },
      message: receive,
      error: fail,
      close: () => isComplete || fail(),
    })
    typing.resume()
  }

  function receive(message: string): void {
    try {
      const { event, data } = JSON.parse(message) as AiWritingEvent
      if (event === 'message') waiting += data ?? ''
      if (event === 'finish' || event === 'done') isComplete = true
    } catch {
      log.error('Failed to parse message')
    }
  }

  function fail(): void {
    if (!written.value?.trim()) written.value = undefined
    end('broken')
    toastHelper.showToast({ title: '连接AI服务失败' })
  }

  function stop(): void {
    written.value = undefined
    end('broken')
  }

  function accept(): void {
    if (written.value !== undefined) text.value = written.value
    cancel()
  }

  function cancel(): void {
    written.value = undefined
    end('closed')
  }

  /** By the back key, or a tap beside the sheet: a text that isn't finished goes. */
  function close(): void {
    if (stage.value === 'finished') accept()
    else if (stage.value === 'broken') cancel()
  }

  onScopeDispose(() => end('closed'))

  return { stage, action, written, start, stop, accept, cancel, close }
}
