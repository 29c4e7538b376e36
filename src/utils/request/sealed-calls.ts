import { REASON, type SealedAnswer } from '@contract/envelope'
import { logger } from '@/kit/log'
import { eciesDecrypt, eciesEncrypt } from '@/utils/ecies'
import type { AnswerBody, RequestOptions } from './'

const MIN_RENEWAL_INTERVAL = 60_000
const log = logger('[Sealing]')

export interface ServerKey {
  readonly serverPublicKey: string
  fetchServerPublicKey: (isForced?: boolean) => Promise<boolean>
}

const isSealed = (body: unknown): body is SealedAnswer => {
  const { nonce, ciphertext } = (body ?? {}) as Partial<SealedAnswer>
  return Boolean(nonce && ciphertext)
}

/** Encrypts requests and decrypts answers. */
export function sealedCalls(key: ServerKey) {
  let renewedAt = -Infinity

  async function sealCall(options: RequestOptions): Promise<RequestOptions> {
    if (!(await key.fetchServerPublicKey())) {
      throw new Error('Encryption Failed: Unable to fetch Server Public Key')
    }
    const { data, header, meta } = options
    const plaintext = JSON.stringify(data ?? {})
    try {
      const { envelope, sessionKey } = await eciesEncrypt(plaintext, key.serverPublicKey)
      return {
        ...options,
        data: envelope,
        header: { ...header, 'X-Encrypted': 'true' },
        meta: { ...meta, sessionKey },
      }
    } catch (error) {
      if (/Key|Curve/.test(String(error))) await key.fetchServerPublicKey(true)
      throw error
    }
  }

  /** An unencrypted answer is returned unchanged. */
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
      // The parser's message would contain the text.
      log.error('an answer cannot be opened:', (error as Error).name)
      await renewKey()
      throw new Error('Response Decryption Failed', { cause: error })
    }
  }

  /** At most once a minute: damaged answers must not cause endless key requests. */
  async function renewKey(): Promise<void> {
    if (performance.now() - renewedAt < MIN_RENEWAL_INTERVAL) return
    if (await key.fetchServerPublicKey(true)) renewedAt = performance.now()
  }

  return { sealCall, openAnswer }
}
