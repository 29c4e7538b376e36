/** The road of a call: opened, checked, carried out, answered under the same seal. */
import { Hono } from 'hono'
import { cors } from 'hono/cors'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { API_PREFIX, type Answer } from '../contract/envelope'
import type { Backend } from './backend'
import { handlers } from './calls'
import { controls } from './controls'
import { underFault, type Env } from './faults'
import { parseJson } from './forms'
import type { Fault } from './orders'
import { refusalOf, refuse } from './refusal'
import { admit } from './rights'
import { openSealed, type Opened } from './sealing'
import { removeExpired } from './state'
import { writing } from './writing'

const LONGEST_BODY = 2 * 1024 * 1024
const TWO_HOURS = 7200

/** The one call that comes in clear: without its answer nobody could seal. */
const KEY_PATH = 'server/public_key'
const inClear: Opened = { content: '{}', seal: (answer) => answer }

export function api(backend: Backend): Hono<Env> {
  const app = new Hono<Env>()
  const allCalls = `${API_PREFIX}*`

  app.use(allCalls, cors({ origin: '*', exposeHeaders: ['x-server-timestamp', 'date'], maxAge: TWO_HOURS }))
  app.use(allCalls, async (context, next) => {
    await next()
    context.header('x-server-timestamp', String(backend.now()))
  })

  app.post(`${API_PREFIX}:path{.+}`, async (context) => {
    const path = context.req.param('path')
    const { sealing_key } = backend.state.secrets
    const opened = path === KEY_PATH ? inClear : openSealed(await read(context.env.incoming), sealing_key)
    const { headers } = context.req.raw
    const entry = backend.note(path, headers, opened.content, opened.envelope)
    const fault = backend.orders.faultFor(path, true)
    return underFault(backend, context, fault, async () => {
      const answer = orderedAnswer(fault) ?? (await carryOut(backend, path, opened.content, headers))
      if (fault?.data === null) delete answer.data
      entry.code = answer.code
      const status = (fault?.status ?? 200) as ContentfulStatusCode
      return context.json(fault?.plain ? answer : opened.seal(answer), status)
    })
  })

  writing(app, backend)
  // What can't be opened can't be answered sealed.
  app.onError((error, context) => context.json(failure(error)))
  if (backend.hasControls) app.route('/stand-in', controls(backend))
  return app
}

/** Takes an oversized body off the line as well, without keeping it: the connection serves the next call. */
async function read(incoming: AsyncIterable<Buffer>): Promise<string> {
  const pieces: Buffer[] = []
  let size = 0
  for await (const piece of incoming) {
    size += piece.length
    if (size <= LONGEST_BODY) pieces.push(piece)
  }
  return size <= LONGEST_BODY ? Buffer.concat(pieces).toString() : refuse('内容过大', 413)
}

function orderedAnswer(fault?: Fault): Answer | undefined {
  const code = fault?.code ?? fault?.status
  return code ? { code, message: fault?.message, reason: fault?.reason } : undefined
}

function failure(error: unknown): Answer {
  const { code, message, reason } = refusalOf(error)
  return { code, message, reason }
}

async function carryOut(backend: Backend, path: string, content: string, headers: Headers): Promise<Answer> {
  const { state, store } = backend
  try {
    const handler = handlers.get(path) ?? refuse('接口不存在', 404)
    removeExpired(state, backend.now() / 1000)
    const request = handler.read(parseJson(content))
    const data = await handler.answer(request as never, admit(backend, handler.path, request, headers))
    return { code: 200, message: 'ok', data: withCounts(data ?? {}, state.settings.counts) }
  } catch (error) {
    return failure(error)
  } finally {
    store.changed()
  }
}

/** Some services tell counts as text, or leave them out: a test may ask for either. */
function withCounts(data: object, form: 'number' | 'text' | 'missing'): object {
  if (form === 'number') return data
  const isCount = (field: string) => /_count$|^hot_value$|^record_day$/.test(field)
  const change = (field: string, value: unknown) =>
    isCount(field) ? (form === 'text' ? String(value) : undefined) : value
  return JSON.parse(JSON.stringify(data, change)) as object
}
