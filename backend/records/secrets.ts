/*
 * Makes random ids, tokens and keys, and turns passwords, payloads and update contents into forms
 * that can be checked later. It keeps no changing state: results follow from the arguments, from
 * fresh randomness, or from one update key that is fixed when the module loads. Writers and
 * readers come in pairs that share a private helper, `stretch` for passwords and `sign` for JWTs,
 * so a change to a helper or a text format touches both sides at once.
 */
import {
  createECDH,
  createHash,
  createHmac,
  createPrivateKey,
  randomBytes,
  randomInt,
  scryptSync,
  sign as signWithKey,
  timingSafeEqual,
} from 'node:crypto'

export const newId = () => randomBytes(8).toString('hex')

export const newToken = () => randomBytes(32).toString('base64url')

export function newSealingKey(): string {
  const pair = createECDH('prime256v1')
  pair.generateKeys()
  return pair.getPrivateKey('base64')
}

/** What stands before a P-256 point in its DER form. */
const DER_HEADER = Buffer.from('3059301306072a8648ce3d020106082a8648ce3d030107034200', 'hex')

export const keyPair = (privateKey: string) => {
  const pair = createECDH('prime256v1')
  pair.setPrivateKey(privateKey, 'base64')
  return pair
}

/**
 * `getPublicKey` without arguments gives the uncompressed point of 65 bytes. The header fits only
 * that form, so a compressed point must not be put behind it.
 */
export function publicKey(privateKey: string, form: 'der' | 'bare'): string {
  const point = keyPair(privateKey).getPublicKey()
  return (form === 'der' ? Buffer.concat([DER_HEADER, point]) : point).toString('base64')
}

/** Signs played updates. Everybody can read it here, so only apps that a developer starts may trust it. */
const updateKey = createHash('sha256').update('Mivra updates for development').digest('base64')
/**
 * The private key is a SHA-256 digest of a fixed text, so it has the 32 bytes that P-256 needs and
 * this public key is the same at every start. Another text would make a new pair.
 */
export const updatePublicKey = publicKey(updateKey, 'der')

export function signUpdate(content: Buffer): string {
  const point = keyPair(updateKey).getPublicKey()
  const part = (bytes: Buffer) => bytes.toString('base64url')
  // Byte 0 of the point only tells its form; x is bytes 1 to 32 and y is bytes 33 to 64. A JWK
  // wants base64url, so `d` is decoded from base64 first.
  const jwk = {
    kty: 'EC',
    crv: 'P-256',
    d: part(Buffer.from(updateKey, 'base64')),
    x: part(point.subarray(1, 33)),
    y: part(point.subarray(33)),
  }
  const key = createPrivateKey({ key: jwk, format: 'jwk' })
  // `ieee-p1363` puts the two halves of the signature side by side in 64 bytes. The default would
  // be DER, whose length varies.
  return signWithKey('sha256', content, { key, dsaEncoding: 'ieee-p1363' }).toString('base64')
}

/** Tokens are kept as their hashes only. */
export const hashOf = (token: string) => createHash('sha256').update(token).digest('base64url')

/**
 * The result stays text, since a number would lose leading zeros: 0, 4, 7 must remain "047".
 */
export const randomDigits = (length: number) => Array.from({ length }, () => randomInt(10)).join('')

/**
 * `timingSafeEqual` throws on buffers of different lengths, so the lengths are compared first and
 * a mismatch is simply false.
 */
const isSame = (one: Buffer, other: Buffer) => one.length === other.length && timingSafeEqual(one, other)

/**
 * Neither the length nor `N` is written into the hash. Changing one of them makes every password
 * hash made before fail.
 */
const stretch = (password: string, salt: string) => scryptSync(password, salt, 32, { N: 4096 })

export function hashPassword(password: string): string {
  const salt = randomBytes(16).toString('base64url')
  return `${salt}.${stretch(password, salt).toString('base64url')}`
}

export function isPassword(password: string, hash: string): boolean {
  const [salt = '', stretched = ''] = hash.split('.')
  return isSame(stretch(password, salt), Buffer.from(stretched, 'base64url'))
}

const encode = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url')
const sign = (text: string, secret: string) => createHmac('sha256', secret).update(text).digest()

export function signJwt(payload: object, secret: string): string {
  const text = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(payload)}`
  return `${text}.${sign(text, secret).toString('base64url')}`
}

/** The payload, when the signature is right. */
export function readJwt(token: string, secret: string): object | undefined {
  const [head, payload, signature] = token.split('.')
  if (!payload || !signature) return undefined
  // The signature is checked over the parts as they arrived, because encoding the payload again
  // could order or space it differently. Only then is the payload parsed.
  if (!isSame(sign(`${head}.${payload}`, secret), Buffer.from(signature, 'base64url'))) return undefined
  return JSON.parse(Buffer.from(payload, 'base64url').toString()) as object
}
