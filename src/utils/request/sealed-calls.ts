import { REASON, type SealedAnswer } from '@contract/envelope'
import { logger } from '@/kit/log'
import { eciesDecrypt, eciesEncrypt } from '@/utils/ecies'
import type { AnswerBody, RequestOptions } from './'

const RENEWAL_ONCE_IN = 60_000
const log = logger('[Sealing]')

export interface ServerKey {
  readonly serverPublicKey: string
  fetchServerPublicKey: (isForced?: boolean) => Promise<boolean>
}

const isSealed = (body: unknown): body is SealedAnswer => {
  const { nonce, ciphertext } = (body ?? {}) as Partial<SealedAnswer>
  return Boolean(nonce && ciphertext)
}

/** Puts the body of a call into its envelope, and takes the answer out of his. */
export function sealedCalls(key: ServerKey) {
  let renewedAt = -Infinity

  async function sealCall(options: RequestOptions): Promise<RequestOptions> {
    if (!(await key.fetchServerPublicKey())) {
      throw new Error('Encryption Failed: Unable to fetch Server Public Key')
    }
    const { data, header, meta } = options
    const plaintext = typeof data === 'string' && data ? data : JSON.stringify(data || {})
    try {
      const { envelope, sessionKey } = await eciesEncrypt(plaintext, key.serverPublicKey)
      return {
        ...options,
        data: envelope,
        header: { ...header, 'Content-Type': 'application/json', 'X-Encrypted': 'true' },
        meta: { ...meta, sessionKey },
      }
    } catch (error) {
      if (/Key|Curve/.test(String(error))) await key.fetchServerPublicKey(true)
      throw error
    }
  }

  /** A plain answer to a sealed call is taken as it is. */
  async function openAnswer(body: unknown, { meta }: RequestOptions): Promise<AnswerBody | undefined> {
    const answer = (body ?? undefined) as AnswerBody | undefined
    if (!meta?.sessionKey) return answer
    if (!isSealed(body)) {
      if (answer?.reason === REASON.KEY_CHANGED) await renewKey()
      return answer
    }
    try {
      return JSON.parse(await eciesDecrypt(body, meta.sessionKey)) as AnswerBody
    } catch (error) {
      // A parser's message quotes what it could not read.
      log.error('an answer cannot be opened:', (error as Error).name)
      await renewKey()
      throw new Error('Response Decryption Failed', { cause: error })
    }
  }

  /** The server may have a new key; but an answer that somebody spoiled must not make us ask all the time. */
  async function renewKey(): Promise<void> {
    if (performance.now() - renewedAt < RENEWAL_ONCE_IN) return
    if (await key.fetchServerPublicKey(true)) renewedAt = performance.now()
  }

  return { sealCall, openAnswer }
}
