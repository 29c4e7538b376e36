/*
 * Opens a sealed call and seals its answer. `openSealed` derives an AES-256-GCM key from the
 * envelope's public key and salt and the server's private key, then keeps it in the `seal`
 * closure, so the answer needs no key exchange of its own. A malformed envelope and one that can't
 * be decrypted are refused differently.
 */
import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto'
import { REASON, type SealedAnswer, type SealedRequest, SEALING_INFO } from '../../contract/envelope'
import { badForm, Refusal } from '../calls/refusal'
import { keyPair } from '../records/secrets'

const TAG_BYTES = 16

/** An opened request, and the way to close its answer under the same session key. */
export interface Opened {
  content: string
  seal(answer: object): object
  /** As it came, for tests to read. */
  envelope?: SealedRequest
}

const BYTES = { ephem_pub: 65, salt: 32, nonce: 12 }

function readEnvelope(body: string): SealedRequest | undefined {
  try {
    // A body of `null` parses too; reading a field of it then throws, which ends in `undefined`
    // like broken JSON.
    const envelope = JSON.parse(body) as SealedRequest
    const isSized = Object.entries(BYTES).every(
      ([field, size]) => Buffer.from(envelope[field as keyof typeof BYTES], 'base64').length === size,
    )
    return envelope.v === 1 && isSized && typeof envelope.ciphertext === 'string' ? envelope : undefined
  } catch {
    return undefined
  }
}

export function openSealed(body: string, privateKey: string): Opened {
  const envelope = readEnvelope(body)
  if (!envelope) throw badForm()
  const bytes = (field: keyof typeof BYTES | 'ciphertext') => Buffer.from(envelope[field], 'base64')
  try {
    const shared = keyPair(privateKey).computeSecret(bytes('ephem_pub'))
    const key = Buffer.from(hkdfSync('sha256', shared, bytes('salt'), SEALING_INFO, 32))
    const sealed = bytes('ciphertext')
    const decipher = createDecipheriv('aes-256-gcm', key, bytes('nonce'), { authTagLength: TAG_BYTES })
    // The tag is the tail of the ciphertext: 40 bytes are 24 of content and 16 of tag.
    decipher.setAuthTag(sealed.subarray(-TAG_BYTES))
    // `final` throws on a wrong tag, so unproven content isn't returned.
    const content =
      decipher.update(sealed.subarray(0, -TAG_BYTES), undefined, 'utf8') + decipher.final('utf8')
    return { content, seal: (answer) => seal(answer, key), envelope }
  } catch {
    throw new Refusal(400, '安全连接已更新，请重试', REASON.KEY_CHANGED)
  }
}

function seal(answer: object, key: Buffer): SealedAnswer {
  // GCM must not meet a nonce twice under one key.
  const nonce = randomBytes(BYTES.nonce)
  const cipher = createCipheriv('aes-256-gcm', key, nonce, { authTagLength: TAG_BYTES })
  const sealed = [cipher.update(JSON.stringify(answer), 'utf8'), cipher.final(), cipher.getAuthTag()]
  return { v: 1, nonce: nonce.toString('base64'), ciphertext: Buffer.concat(sealed).toString('base64') }
}
