import { behaviourOf } from '../controls'
import { raiseNativeEvent } from '../plugins'

export interface SpeechEvent {
  typeName?: 'start' | 'stop' | 'partial_result' | 'final_result' | 'error'
  /** The words are in `result[0].text`. Some phones send this as JSON text. */
  data?: { result?: { text?: string }[] } | string
}

export interface SpeechPlugin {
  init(
    request: { appId: string; token: string; cluster: string; uid: string },
    answer: (answer: { success: boolean; msg?: string }) => void,
  ): void
  /** It reports by the native event "onAsrEvent", and stops by itself at a pause. */
  start(): void
  /** Ends with the last words. */
  finishTalking?(): void
  stop?(): void
  /** Ends without them. */
  cancel?(): void
  destroy?(): void
}

declare module '../plugins' {
  interface Plugins {
    'Uni-Asr': SpeechPlugin
  }
}

const SENTENCE = '明天10点开会，提前1小时短信提醒'
const PIECE_LENGTH = 2
const PIECE_TIME = 100
/** A silence after which the recognition stops, in ms. */
const PAUSE = 2000

const isExpired = (token: string): boolean => {
  const [, payload = ''] = token.replace(/^Jwt; /, '').split('.')
  const { exp } = JSON.parse(atob(payload.replaceAll('-', '+').replaceAll('_', '/'))) as { exp: number }
  return exp * 1000 < Date.now()
}

const sentence = () => String(behaviourOf('speech')?.answer ?? SENTENCE)

/**
 * Hears the same sentence in each press, a few characters at a time. Tests change it:
 * `controls.set('speech', { answer: '下周聚餐' })`.
 */
export function speech(): SpeechPlugin {
  let token = ''
  /** How much of the sentence was said, and how much of it before the last pause. */
  let said = 0
  let saidBefore = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  /** Events never arrive inside the call that causes them. */
  const send = (typeName: SpeechEvent['typeName'], text?: string) =>
    setTimeout(() =>
      raiseNativeEvent('onAsrEvent', { typeName, data: text ? { result: [{ text }] } : undefined }),
    )
  const heard = () => sentence().slice(saidBefore, said)

  function listen(): void {
    if (said >= sentence().length) {
      timer = setTimeout(send, PAUSE, 'stop')
      return
    }
    said += PIECE_LENGTH
    send('partial_result', heard())
    timer = setTimeout(listen, PIECE_TIME)
  }

  function end(): void {
    clearTimeout(timer)
    said = saidBefore = 0
    send('stop')
  }

  return {
    init(request, answer) {
      token = request.token
      if (isExpired(token)) answer({ success: false, msg: 'token expired' })
      else answer({ success: true })
    },
    start() {
      clearTimeout(timer)
      if (isExpired(token)) return void send('error')
      saidBefore = said
      send('start')
      timer = setTimeout(listen, PIECE_TIME)
    },
    finishTalking() {
      send('final_result', heard())
      end()
    },
    cancel: end,
    destroy: () => clearTimeout(timer),
  }
}
