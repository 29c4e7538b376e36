/*
 * Stores and serves files under the slot paths; the path without its leading slash is the id of
 * the object. An upload is checked, streamed to disk while it is hashed and counted, checked
 * again, and only then recorded in the state. A download goes from the record to the access check,
 * has a seed file drawn if it is still missing, fits a picture to the wanted size and sends all or
 * a range of it. Records live in backend.state.objects and bytes in files of backend.store, so
 * both must be kept in step.
 */
import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { rm, stat } from 'node:fs/promises'
import { unescape } from 'node:querystring'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { Context } from 'hono'
import { isShared, isSigned, rightOf, VAULT_HEADERS } from '../../calls/objects'
import { Refusal } from '../../calls/refusal'
import type { Backend } from '../../records/backend'
import { FRAME, SLOTS } from '../../records/objects'
import type { StoredObject } from '../../records/records'
import { type Env, faulty } from '../faults'
import type { Site } from '../site'
import { ensureDrawn } from './drawing'
import { fitted } from './fitting'
import { writeWhole } from './whole-file'

/** Stands for a video's frame while nobody has stored one. */
const NEUTRAL_JPEG = Buffer.from(
  '/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDABALDA4MChAODQ4SERATGCgaGBYWGDEjJR0oOjM9PDkzODdASFxOQERXRTc4UG1RV19iZ2hnPk1xeXBkeFxlZ2P/2wBDARESEhgVGC8aGi9jQjhCY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2NjY2P/wAARCAAJABADASIAAhEBAxEB/8QAFQABAQAAAAAAAAAAAAAAAAAAAAb/xAAUEAEAAAAAAAAAAAAAAAAAAAAA/8QAFQEBAQAAAAAAAAAAAAAAAAAAAAL/xAAUEQEAAAAAAAAAAAAAAAAAAAAA/9oADAMBAAIRAxEAPwCyAEv/2Q==',
  'base64',
)

/**
 * Within this file the name means Hono's context and hides the global Request.
 */
type Request = Context<Env>

/**
 * For refusals that are returned. A thrown Refusal goes to the error handler of the web host
 * instead, which answers in plain text.
 */
const fail = (context: Request, status: 400 | 403 | 404 | 416, code: string) =>
  context.json({ Code: code }, status)

/** What the temporary credential that came along allows; nothing when it isn't ours. */
const credentialOf = (backend: Backend, { req }: Request) =>
  req.header('x-tos-access-key') ? rightOf(backend, req.header('x-tos-security-token') ?? '') : undefined

/**
 * exp is in seconds, the clock in milliseconds. The credential has run out at the very moment of
 * exp: with 100, from 100000 on.
 */
const hasRunOut = (backend: Backend, { exp }: { exp: number }) => exp * 1000 <= backend.now()

/** A frame is kept beside its video. */
const objectKey = ({ req }: Request) =>
  req.path.slice(1) + (`?${req.query('x-tos-process')}`.startsWith(FRAME) ? FRAME : '')

/** Whoever uploads a file owns it until it passes to somebody else who shows it. */
function ownerOf({ state }: Backend, { req }: Request): string {
  // A key without a record belongs to the folder it lies in: "slot/ann/x" to "ann". The path is
  // taken without the frame suffix, so a frame follows the owner of its video.
  const key = req.path.slice(1)
  return state.objects.get(key)?.owner ?? key.split('/')[1] ?? ''
}

/** Everybody writes into his own folder, but not over a file that now belongs to somebody else. */
function mayWrite(backend: Backend, context: Request): boolean {
  // The slash after the prefix keeps a right to "slot/1" from covering "slot/12". For a key
  // without a record the owner is the uploader by definition; once the record names somebody else,
  // the uploader is refused.
  const right = credentialOf(backend, context)
  const key = context.req.path.slice(1)
  const [, uploader] = key.split('/')
  return Boolean(right && key.startsWith(`${right.prefix}/`)) && ownerOf(backend, context) === uploader
}

async function put(backend: Backend, context: Request): Promise<Response> {
  const key = objectKey(context)
  const right = credentialOf(backend, context)
  // Comes before the access check, so that a client can tell an outdated credential from a
  // forbidden path.
  if (right && hasRunOut(backend, right)) return fail(context, 403, 'ExpiredToken')
  if (!mayWrite(backend, context)) return fail(context, 403, 'AccessDenied')
  const [slot] = key.split('/')
  // The slot alone decides whether a file counts as vault content; the headers must then all be
  // there with exactly the expected values.
  const isVault = slot === SLOTS.vault
  const isSealed = Object.entries(VAULT_HEADERS).every(([name, value]) => context.req.header(name) === value)
  if (isVault && !isSealed) return fail(context, 403, 'AccessDenied')

  const digest = createHash('md5')
  let size = 0
  // Passes every piece on unchanged while hashing and counting it, so the upload never has to fit
  // into memory as a whole.
  async function* measured(pieces: AsyncIterable<Buffer>) {
    for await (const piece of pieces) {
      digest.update(piece)
      size += piece.length
      yield piece
    }
  }
  const file = backend.store.fileOf(key)
  await writeWhole(file, async (arriving) => {
    // The flush brings the bytes to disk before writeWhole renames the file. The second check must
    // stay inside this callback: a throw here makes writeWhole drop the new file and leave the
    // former one in place.
    await pipeline(context.env.incoming, measured, createWriteStream(arriving, { flush: true }))
    // The session may have ended while the bytes came.
    if (!mayWrite(backend, context)) throw new Refusal(403, 'AccessDenied')
  })
  // The text arrives percent-encoded, as a header can't carry every character.
  const text = context.req.header('x-tos-meta-text')
  const object: StoredObject = {
    id: key,
    // It may have passed on while the bytes came.
    owner: ownerOf(backend, context),
    is_vault: isVault,
    mime: context.req.header('content-type') ?? 'application/octet-stream',
    size,
    text: text && unescape(text),
  }
  try {
    backend.store.keep(() => backend.state.objects.add(object))
  } catch (error) {
    // Without a record nothing would point to the new file, so it goes. If an older record exists,
    // it still needs a file at this place.
    if (!backend.state.objects.has(key)) await rm(file, { force: true })
    throw error
  }
  // The tag is the MD5 of the received bytes in hex, within the quotes that HTTP asks for.
  return context.body(null, 200, { etag: `"${digest.digest('hex')}"` })
}

function mayRead(backend: Backend, context: Request, object: StoredObject): boolean {
  // Outside the vault, knowing the address is enough. Vault files need a signed address or one of
  // the two credentials below.
  if (!object.is_vault || isSigned(backend, object.id, new URL(context.req.url).searchParams)) return true
  const right = credentialOf(backend, context)
  if (!right) return false
  const { grants, vaultTokens } = backend.state
  if (object.id.startsWith(`${right.prefix}/`)) {
    // One's own vault needs a vault token that is still valid. A missing token counts as expiring
    // at 0 and therefore fails.
    const { expires_at = 0 } = vaultTokens.get(right.vaultToken ?? '') ?? {}
    return expires_at * 1000 > backend.now()
  }
  // For somebody else's vault the grant must come from the owner of this very object, and the
  // object must be shared as well.
  return grants.get(right.grant ?? '')?.owner === object.owner && isShared(backend, object)
}

async function get(backend: Backend, context: Request): Promise<Response> {
  const { objects } = backend.state
  // Looks up the path itself, never the frame: a frame without its video is not found, and reading
  // it takes the same right as reading the video.
  const object = objects.get(context.req.path.slice(1))
  if (!object) return fail(context, 404, 'NoSuchKey')
  const right = credentialOf(backend, context)
  if (right && hasRunOut(backend, right)) return fail(context, 403, 'ExpiredToken')
  if (!mayRead(backend, context, object)) return fail(context, 403, 'AccessDenied')

  const key = objectKey(context)
  const isFrame = key !== object.id
  const asked = objects.get(key)
  // Only a frame can lack a record here, since the object itself was found above; that is why
  // asked is certain from the next line on.
  if (!asked && isFrame) return context.body(NEUTRAL_JPEG, 200, { 'content-type': 'image/jpeg' })
  await ensureDrawn(backend, asked!)
  const file = await fitted(backend.store.fileOf(key), context.req.query('x-tos-process'))
  return file ? sendFile(context, file, asked!) : fail(context, 400, 'InvalidArgument')
}

/** The whole file, or the range that a video player asks for. */
async function sendFile(context: Request, file: string, { mime, is_vault }: StoredObject): Promise<Response> {
  // Measured on the file that is sent, because a fitted picture differs in size from what the
  // record says.
  const { size } = await stat(file)
  // Of 1000 bytes, "bytes=200-499" gives 200 to 499, "bytes=200-" gives 200 to 999, "bytes=-300"
  // gives the last 300 from 700, and an end beyond 999 is cut to 999. Several ranges in one header
  // don't match, and the whole file is sent.
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(context.req.header('range') ?? '') ?? []
  const isPart = Boolean(from || to)
  const start = from ? Number(from) : isPart ? Math.max(size - Number(to), 0) : 0
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  // Catches a start beyond the end and "bytes=-0". An empty file asked for as a whole has end -1
  // and must pass, with length 0.
  if (isPart && start > end) return fail(context, 416, 'InvalidRange')
  const headers = {
    'content-type': mime,
    'content-length': String(end - start + 1),
    'accept-ranges': 'bytes',
    'cache-control': is_vault ? 'no-store' : 'private, max-age=3600',
    'x-content-type-options': 'nosniff',
    // An uploaded page runs no scripts in whoever opens it.
    'content-security-policy': 'sandbox',
    ...(isPart && { 'content-range': `bytes ${start}-${end}/${size}` }),
  }
  // Both bounds are inclusive, as in the content-range header. Without a range none are given,
  // since an end of -1 for an empty file would be rejected.
  const bytes = Readable.toWeb(createReadStream(file, isPart ? { start, end } : {})) as ReadableStream
  return context.body(bytes, isPart ? 206 : 200, headers)
}

export const storage: Site = (app, backend) => {
  for (const slot of Object.values(SLOTS)) {
    // Registered ahead of the two handlers, so ordered faults strike before anything is read or
    // written.
    app.use(`/${slot}/*`, faulty(backend, 'storage'))
    app.put(`/${slot}/*`, (context) => put(backend, context))
    app.get(`/${slot}/*`, (context) => get(backend, context))
  }
}
