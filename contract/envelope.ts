/** What travels around every call: the sealed envelope outside, the answer's frame inside. */
import type { Path } from './calls'

export const API_PREFIX = '/varnel/v1/'

/** Binds the session key to this protocol (the `info` of its HKDF). */
export const SEALING_INFO = 'varnel-ecies-v1'

/** Binary fields are standard Base64 with padding. */
export interface SealedRequest {
  v: 1
  ephem_pub: string
  salt: string
  nonce: string
  ciphertext: string
}

export type SealedAnswer = Pick<SealedRequest, 'v' | 'nonce' | 'ciphertext'>

export interface Answer<Data = object> {
  /** 200 is success. */
  code: number
  message?: string
  data?: Data
  reason?: Reason
}

/**
 * The header of a call that must not be carried out twice. After a lost answer the app sends the same words with the same
 * key: up to five minutes after the last try, and not after a deletion, because then they mean something new. A service
 * carries out the same words of one user, to the same path and with the same key, only once. It stores the answer in the
 * transaction of the change, keeps it for at least a day, and answers a repetition with it. A refused call has changed
 * nothing, so it isn't remembered. A new name for something that exists needs no key.
 */
export const IDEMPOTENCY_KEY = 'Idempotency-Key'

/** The calls with a key. Their answers are stored in clear, so none of them may hold a secret. */
export const ONCE_ONLY: readonly Path[] = [
  ...(['key_day/publish', 'key_day/category/save', 'moment/tag/save'] as const),
  ...(['moment/comment/create', 'moment/comment/reply'] as const),
  ...(['safe_box/folder/create', 'safe_box/password/set', 'safe_box/password/reset'] as const),
]

/** The code of a call about something that isn't there, or that the caller may not see. */
export const NOT_FOUND = 404

/** Why a call was refused, where the app has to do more than show the message. */
export const REASON = {
  TOKEN_INVALID: 'TOKEN_INVALID',
  REAL_NAME: 'REAL_NAME',
  KEY_CHANGED: 'KEY_CHANGED',
  SAFE_BOX_TOKEN_INVALID: 'SAFE_BOX_TOKEN_INVALID',
  INHERIT_TOKEN_INVALID: 'INHERIT_TOKEN_INVALID',
  INHERIT_READ_ONLY: 'INHERIT_READ_ONLY',
} as const
export type Reason = (typeof REASON)[keyof typeof REASON]
