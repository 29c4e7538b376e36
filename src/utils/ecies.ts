import { type SealedAnswer, type SealedRequest, SEALING_INFO } from '@contract/envelope'
import { agreeOnSecret, deriveKey, fromBase64, randomBytes, seal, toBase64, unseal } from '@/kit/crypto'

/** ECIES over P-256 with HKDF-SHA-256 and AES-256-GCM. Every call has its own keys. */

const VERSION = 1
const POINT_LENGTH = 65
const UNCOMPRESSED = 4

/** The server's key is a plain point, or a DER record that ends with it. */
function readPublicKey(text: string): Uint8Array<ArrayBuffer> {
  if (!text) throw new Error('Server Public Key is empty')
  const point = bytesOf(text).slice(-POINT_LENGTH)
  if (!point.length) throw new Error('Failed to decode Server Public Key from Base64')
  if (point[0] !== UNCOMPRESSED || point.length < POINT_LENGTH) {
    throw new Error('Invalid Server Public Key format (expected uncompressed P-256 starting with 0x04)')
  }
  return point
}

function bytesOf(text: string): Uint8Array<ArrayBuffer> {
  try {
    return fromBase64(text)
  } catch {
    return new Uint8Array()
  }
}

export async function eciesEncrypt(
  plaintext: string,
  serverPublicKey: string,
): Promise<{ envelope: SealedRequest; sessionKey: CryptoKey }> {
  const point = readPublicKey(serverPublicKey)
  const agreement = await agreeOnSecret(point).catch((error) => {
    throw new Error('Invalid Server Public Key (not on the Curve)', { cause: error })
  })
  const [salt, nonce] = [randomBytes(32), randomBytes(12)]
  const sessionKey = await deriveKey(agreement.secret, salt, SEALING_INFO)
  const ciphertext = await seal(sessionKey, nonce, plaintext)
  return {
    envelope: {
      v: VERSION,
      ephem_pub: toBase64(agreement.publicPoint),
      salt: toBase64(salt),
      nonce: toBase64(nonce),
      ciphertext: toBase64(ciphertext),
    },
    sessionKey,
  }
}

/** Throws if a single byte was changed. */
export async function eciesDecrypt(
  { v, nonce, ciphertext }: SealedAnswer,
  sessionKey: CryptoKey,
): Promise<string> {
  if (v !== VERSION) throw new Error(`Unsupported ECIES version: ${String(v)}`)
  return unseal(sessionKey, fromBase64(nonce), fromBase64(ciphertext))
}
