import type { Message, OneTimeToken } from '../../records/records'
import { hashOf, newId, newToken, randomDigits } from '../../records/secrets'
import type { Caller } from '../call'
import { refuse } from '../refusal'

const CODE_LIFE = 600
const WRONG_TRIES = 5
const OUTBOX_LENGTH = 500

/** Leaves a message where a real service would send it. */
export function send({ state, now }: Caller, message: Omit<Message, 'id' | 'created_at'>): void {
  state.outbox.add({ ...message, id: newId(), created_at: now })
  for (const { id } of state.outbox.values().slice(0, -OUTBOX_LENGTH)) state.outbox.delete(id)
}

interface CodeTarget {
  way: 'sms' | 'email'
  to: string
  /** One of `SMS_CODE_TYPE` or `EMAIL_CODE_TYPE`. */
  type: number
  /** Bound to the signed-in user. */
  owner?: string
}

const codeId = ({ way, to, type }: CodeTarget) => `${way}:${type}:${to}`

export function sendCode(caller: Caller, target: CodeTarget, length: 4 | 6): void {
  const { state, now } = caller
  const code = state.settings.random_codes ? randomDigits(length) : '123456'.slice(0, length)
  state.codes.add({
    id: codeId(target),
    code,
    owner: target.owner,
    wrong_tries: 0,
    expires_at: now + CODE_LIFE,
  })
  send(caller, {
    way: target.way,
    to: target.to,
    code,
    text: `【Mivra】验证码${code}，10分钟内有效，请勿告诉他人。`,
  })
}

/** Uses the code up, or refuses. */
export function takeCode({ state }: Caller, target: CodeTarget, given: string): void {
  const code = state.codes.get(codeId(target))
  if (!code || code.owner !== target.owner) refuse('验证码已失效，请重新获取')
  if (code.code !== given) {
    const { wrong_tries } = state.codes.change(code.id, { wrong_tries: code.wrong_tries + 1 })
    if (wrong_tries >= WRONG_TRIES) state.codes.delete(code.id)
    refuse('验证码不正确')
  }
  state.codes.delete(code.id)
}

/** Given for a right code: opens one more step, once. */
export function giveToken({ state, now, user }: Caller, purpose: OneTimeToken['purpose']): string {
  const token = newToken()
  state.oneTimeTokens.add({ id: hashOf(token), owner: user.id, purpose, expires_at: now + CODE_LIFE })
  return token
}

/** The user's token for this purpose, or a refusal. Whoever carries the step out ends it with `spend`. */
export function checkToken({ state, user }: Caller, token: string, purpose: OneTimeToken['purpose']) {
  const known = state.oneTimeTokens.get(hashOf(token))
  if (known?.owner !== user.id || known.purpose !== purpose) refuse('验证已失效，请重新验证')
  return { spend: () => void state.oneTimeTokens.delete(known.id) }
}
