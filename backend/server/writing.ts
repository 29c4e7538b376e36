/** The played AI writer: it tidies marks and paragraphs, and never changes a word. */
import { setTimeout as sleep } from 'node:timers/promises'
import { upgradeWebSocket } from '@hono/node-server'
import type { Hono, MiddlewareHandler } from 'hono'
import type { WSContext } from 'hono/ws'
import { WebSocket } from 'ws'
import { AI_WRITING_PATH, type AiWritingEvent, type AiWritingRequest } from '../../contract/ai-writing'
import { type Form, oneOf, parseJson, record, text } from '../calls/forms'
import { failure } from '../calls/refusal'
import { sessionOf } from '../calls/session/sessions'
import type { Backend } from '../records/backend'
import { type Env, faulty } from './faults'

/**
 * Used only for a mark with a Han character on both sides, so "1.5" and "ok?" keep theirs.
 */
const MARKS = { ',': '，', '.': '。', '?': '？', '!': '！', ':': '：', ';': '；' }
const LONGEST_PARAGRAPH = 120

/**
 * Repeated marks shrink before they are widened: in "好,,好" neither comma stands between two Han
 * characters, but the one that is left does and becomes "，".
 */
export function polish(text: string): string {
  const tidy = text
    .split('\n')
    .map((line) => line.trimEnd())
    .join('\n')
    .replace(/([，。！？；：、,!?;:])\1+/g, '$1')
    .replace(/(?<=\p{Script=Han})[,.?!:;](?=\p{Script=Han})/gu, (mark) => MARKS[mark as keyof typeof MARKS])
  // Only a text that ends in a letter or digit gets a full stop; one that is empty or ends in a
  // mark stays as it is.
  return /[\p{Letter}\p{Number}]$/u.test(tidy) ? `${tidy}。` : tidy
}

/** Long paragraphs break behind a sentence. */
function paragraphs(line: string): string[] {
  // Sentences are packed into the last paragraph while it stays within the limit. One that is
  // longer by itself is never cut, and the check for an empty last keeps it from leaving a blank
  // paragraph before it.
  const broken = ['']
  for (const sentence of line.match(/[^。！？]+[。！？]*|[。！？]+/g) ?? []) {
    const last = broken.at(-1)!
    if (last && last.length + sentence.length > LONGEST_PARAGRAPH) broken.push(sentence)
    else broken[broken.length - 1] = last + sentence
  }
  return broken
}

export function layOut(text: string): string {
  // Any line that begins with a digit, a hyphen or a bullet counts as an item and is never broken.
  const isItem = (line: string) => /^(\d|[-•])/.test(line)
  const lines = text.split('\n').map((line) => line.trim())
  // Two neighbouring items are parted by one line break, everything else by a blank line; trimEnd
  // takes away the gap behind the last line.
  return lines
    .filter(Boolean)
    .flatMap((line) => (isItem(line) ? line : paragraphs(line)))
    .map((line, index, all) => line + (isItem(line) && isItem(all[index + 1] ?? '') ? '\n' : '\n\n'))
    .join('')
    .trimEnd()
}

const PIECE_LENGTH = 8
const PIECE_EVERY_MS = 50

const readRequest: Form<AiWritingRequest> = record({
  content: text,
  type: oneOf(['polish', 'markdown'] as const),
})

/** Sends a text back, rewritten, piece by piece. */
async function write(backend: Backend, message: unknown, socket: WSContext): Promise<void> {
  // A malformed message throws here, which the caller turns into a close of the socket with the
  // reason.
  const { content, type } = readRequest(parseJson(String(message)))
  const outcome = backend.controls.nextOutcome('socket')
  // Of a text with a selection only that part is rewritten.
  const wanted = content.split(/<\/?select>/)[1] ?? content
  const written = type === 'markdown' ? layOut(wanted) : polish(wanted)
  // With the u flag the pattern counts whole code points, so no emoji is cut in half, and s lets
  // it run over line breaks. Twenty characters give pieces of 8, 8 and 4; an empty text gives
  // none.
  const pieces = outcome?.pieces ?? written.match(new RegExp(`.{1,${PIECE_LENGTH}}`, 'gsu')) ?? []
  const send = (event: AiWritingEvent) => socket.send(JSON.stringify(event))
  for (const piece of pieces) {
    // Checked before each piece, because the client may have left during the pause.
    if (socket.readyState !== WebSocket.OPEN) return
    send({ event: 'message', data: piece })
    await sleep(PIECE_EVERY_MS)
  }
  // Three endings: "error" drops the connection without a closing handshake, "close" closes it
  // without the finish event, and otherwise the finish event goes first.
  if (outcome?.end === 'error') return (socket.raw as WebSocket).terminate()
  if (outcome?.end !== 'close') send({ event: 'finish' })
  socket.close()
}

/** The socket of the played writer. */
export function writing(app: Hono<Env>, backend: Backend): void {
  // The token comes in the query because browsers can't set headers on a WebSocket.
  const signedIn: MiddlewareHandler<Env> = async (context, next) => {
    const session = sessionOf(backend, context.req.query('token') ?? '')
    return session ? next() : context.text('Signed out', 401)
  }
  const socket = upgradeWebSocket(() => ({
    onMessage({ data }, socket) {
      // Nobody awaits the handler, so the rejection has to be caught here.
      write(backend, data, socket).catch((error) => socket.close(1008, failure(error).message))
    },
  }))
  // The session is checked before the upgrade, so a signed-out client gets a plain 401 and no
  // socket.
  app.get(AI_WRITING_PATH, faulty(backend, 'socket'), signedIn, socket)
}
