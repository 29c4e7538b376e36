import type { SpeechEvent, SpeechPlugin } from '@contract/shell'
import { behaviourOf } from '../controls'
import { raiseNativeEvent } from '../plugins'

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
