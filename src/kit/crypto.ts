import { controlled } from './controls'

/** The browser's own random source; if it is missing, this throws rather than use a weaker one. */
export const randomBytes = controlled('crypto.randomBytes', (length: number): Uint8Array<ArrayBuffer> =>
  crypto.getRandomValues(new Uint8Array(length)),
)

const P256 = { name: 'ECDH', namedCurve: 'P-256' } as const

interface AgreedSecret {
  /** Our public key as an uncompressed point: 65 bytes. */
  publicPoint: Uint8Array<ArrayBuffer>
  /** The shared secret, the X coordinate of the agreed point: 32 bytes. */
  secret: ArrayBuffer
}

/** Creates a key pair for one agreement with the owner of `peerPoint` (uncompressed, 65 bytes). */
export async function agreeOnSecret(peerPoint: Uint8Array<ArrayBuffer>): Promise<AgreedSecret> {
  const [peer, own] = await Promise.all([
    crypto.subtle.importKey('raw', peerPoint, P256, false, []),
    crypto.subtle.generateKey(P256, false, ['deriveBits']),
  ])
  const [publicPoint, secret] = await Promise.all([
    crypto.subtle.exportKey('raw', own.publicKey),
    crypto.subtle.deriveBits({ name: 'ECDH', public: peer }, own.privateKey, 256),
  ])
  return { publicPoint: new Uint8Array(publicPoint), secret }
}

/** Derives a key for AES-256-GCM by HKDF with SHA-256. */
export async function deriveKey(
  secret: ArrayBuffer,
  salt: Uint8Array<ArrayBuffer>,
  info: string,
): Promise<CryptoKey> {
  const material = await crypto.subtle.importKey('raw', secret, 'HKDF', false, ['deriveKey'])
  return crypto.subtle.deriveKey(
    { name: 'HKDF', hash: 'SHA-256', salt, info: utf8(info) },
    material,
    { name: 'AES-GCM', length: 256 },
    false,
    ['encrypt', 'decrypt'],
  )
}

/** Encrypts a text. The result ends with the 16-byte tag. */
export async function seal(
  key: CryptoKey,
  nonce: Uint8Array<ArrayBuffer>,
  text: string,
): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await crypto.subtle.encrypt({ name: 'AES-GCM', iv: nonce }, key, utf8(text)))
}

export async function unseal(
  key: CryptoKey,
  nonce: Uint8Array<ArrayBuffer>,
  sealed: Uint8Array<ArrayBuffer>,
): Promise<string> {
  return new TextDecoder().decode(await crypto.subtle.decrypt({ name: 'AES-GCM', iv: nonce }, key, sealed))
}

export async function sha256Hex(text: string): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', utf8(text)))
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/**
 * Checks an ECDSA signature with P-256 and SHA-256. The public key is in its DER form, the signature 64 bytes; both as
 * Base64. Throws if one of them isn't.
 */
export async function isSignedBy(
  publicKey: string,
  signature: string,
  content: ArrayBuffer,
): Promise<boolean> {
  const algorithm = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' }
  const key = await crypto.subtle.importKey('spki', fromBase64(publicKey), algorithm, false, ['verify'])
  return crypto.subtle.verify(algorithm, key, fromBase64(signature), content)
}

const utf8 = (text: string): Uint8Array<ArrayBuffer> => new TextEncoder().encode(text)

export function toBase64(bytes: Uint8Array): string {
  let binary = ''
  for (let start = 0; start < bytes.length; start += 0x8000) {
    binary += String.fromCharCode(...bytes.subarray(start, start + 0x8000))
  }
  return btoa(binary)
}

/** Reads standard Base64 with or without its padding. */
export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text)
  const bytes = new Uint8Array(binary.length)
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index)
  return bytes
}
