/** For tests: services of their own in this process, and an app that seals its calls as the real one does. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { AnswerOf, Path, RequestOf } from '../contract/calls'
import { type Answer, API_PREFIX, type SealedAnswer, SEALING_INFO } from '../contract/envelope'
import { quickLoginToken } from '../contract/quick-login'
import { type Options, startBackend } from './start'

const P256 = { name: 'ECDH', namedCurve: 'P-256' }
const base64 = (bytes: ArrayBuffer | Uint8Array) => Buffer.from(bytes as Uint8Array).toString('base64')
const bytes = (text: string) => Buffer.from(text, 'base64')

/** Seals a body for the server's key (DER form); `open` reads the answer. */
export async function sealed(serverKey: string, body: object) {
  const { subtle } = crypto
  const server = await subtle.importKey('spki', bytes(serverKey), P256, false, [])
  const own = await subtle.generateKey(P256, true, ['deriveBits'])
  const shared = await subtle.deriveBits({ name: 'ECDH', public: server }, own.privateKey, 256)
  const [salt, nonce] = [
    crypto.getRandomValues(new Uint8Array(32)),
    crypto.getRandomValues(new Uint8Array(12)),
  ]
  const hkdf = { name: 'HKDF', hash: 'SHA-256', salt, info: Buffer.from(SEALING_INFO) }
  const secret = await subtle.importKey('raw', shared, 'HKDF', false, ['deriveKey'])
  const aes = { name: 'AES-GCM', length: 256 }
  const key = await subtle.deriveKey(hkdf, secret, aes, false, ['encrypt', 'decrypt'])
  const ciphertext = await subtle.encrypt(
    { name: 'AES-GCM', iv: nonce },
    key,
    Buffer.from(JSON.stringify(body)),
  )
  const ephem_pub = base64(await subtle.exportKey('raw', own.publicKey))
  return {
    envelope: { v: 1, ephem_pub, salt: base64(salt), nonce: base64(nonce), ciphertext: base64(ciphertext) },
    open: async (answer: SealedAnswer): Promise<Answer> => {
      const content = { name: 'AES-GCM', iv: bytes(answer.nonce) }
      return JSON.parse(
        Buffer.from(await subtle.decrypt(content, key, bytes(answer.ciphertext))).toString(),
      ) as Answer
    },
  }
}

/** What the app sends to save a moment. */
export const draft = (changes: Partial<RequestOf<'moment/save'>> = {}): RequestOf<'moment/save'> => ({
  title: '雨停了',
  content: '去楼下走了一圈。',
  is_public: false,
  is_plain_content: true,
  is_featured: false,
  tag_ids: [],
  topic_ids: [],
  media: { image_urls: [], videos: [] },
  moment_time: 1_760_000_000,
  ...changes,
})

/** One app on one phone. */
export class App {
  headers: Record<string, string> = {}

  #key?: Promise<Answer<AnswerOf<'server/public_key'>>>

  constructor(readonly origin: string) {}

  async post<T>(path: string, body: object | string, headers = this.headers): Promise<T> {
    const text = typeof body === 'string' ? body : JSON.stringify(body)
    const answer = await fetch(this.origin + path, { method: 'POST', headers, body: text })
    return (await answer.json()) as T
  }

  /** The whole answer, whether a success or not. */
  async call<P extends Path>(path: P, request: RequestOf<P>): Promise<Answer<AnswerOf<P>>> {
    this.#key ??= this.post(`${API_PREFIX}server/public_key`, {}, {})
    const { envelope, open } = await sealed((await this.#key).data!.public_key!, request)
    const answer = await this.post<SealedAnswer | Answer>(API_PREFIX + path, envelope)
    return ('ciphertext' in answer ? await open(answer) : answer) as Answer<AnswerOf<P>>
  }

  /** The data of a call that must succeed. */
  async ask<P extends Path>(path: P, request: RequestOf<P>): Promise<AnswerOf<P>> {
    const { code, message, data } = await this.call(path, request)
    if (code !== 200) throw new Error(`${path}: ${code} ${message}`)
    return data!
  }

  async signIn(phone: string): Promise<this> {
    delete this.headers.authorization
    const { access_token } = await this.ask('mobile/quick_login', { token: quickLoginToken(phone) })
    this.headers.authorization = `Bearer ${access_token}`
    return this
  }

  /** Stores a picture as the app does, with a temporary credential; `headers` may spoil that. */
  async upload(
    body: BodyInit,
    { isVault = false, name = `${crypto.randomUUID().replaceAll('-', '')}.jpg`, headers = {} } = {},
  ) {
    const right = await this.ask('tos/tmp_key', { is_kms: isVault })
    const credential = {
      'x-tos-access-key': right.access_key!,
      'x-tos-security-token': right.security_token!,
    }
    const url = `${right.endpoint}/${right.object_key_prefix}/${name}`
    const all = { 'content-type': 'image/jpeg', ...right.headers, ...credential, ...headers }
    const { status } = await fetch(url, { method: 'PUT', body, headers: all })
    return { url, credential, status }
  }
}

export async function startTestServices(options: Partial<Options> = {}) {
  const dataFolder = mkdtempSync(join(tmpdir(), 'mivra-'))
  const { backend, close } = await startBackend({ port: 0, dataFolder, controls: true, ...options })
  return {
    backend,
    app: () => new App(backend.apiOrigin),
    /** A phone on which this number is signed in. */
    signedIn: (phone: string) => new App(backend.apiOrigin).signIn(phone),
    async close() {
      await close()
      rmSync(dataFolder, { recursive: true })
    },
  }
}
