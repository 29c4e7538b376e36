/** The road of a call: opened, checked, carried out, answered under the same seal. */
import { Hono } from 'hono'
import { cors } from 'hono/cors'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { type Answer, API_PREFIX } from '../../contract/envelope'
import { handlers, isPath } from '../calls'
import type { Handler } from '../calls/call'
import { parseJson } from '../calls/forms'
import { endRecognitions } from '../calls/key-days/key-days'
import { once } from '../calls/once'
import { failure, Refusal, refuse } from '../calls/refusal'
import { admit, specialOf } from '../calls/rights'
import type { Backend } from '../records/backend'
import type { Fault } from '../records/controls'
import { removeExpired } from '../records/state'
import { readBody } from './body'
import { controls } from './controls'
import { type Env, underFault } from './faults'
import { type Opened, openSealed } from './sealing'
import { writing } from './writing'

const TWO_HOURS = 7200
/** Milliseconds within which a browser repeats a call. */
const REPEATED_WITHIN = 60_000

/** Every web page can reach this machine. Those of "127.0.0.1" too may be files that somebody has uploaded. */
const APP_ORIGIN = /^\w+:\/\/localhost(:\d+)?$/

/** The one call that comes in clear: without its answer nobody could seal. */
const KEY_PATH = 'server/public_key'
const inClear: Opened = { content: '{}', seal: (answer) => answer }

export function api(backend: Backend): Hono<Env> {
  const app = new Hono<Env>()
  const allCalls = `${API_PREFIX}*`

  app.use(allCalls, async (context, next) => {
    const origin = context.req.header('origin')
    return !origin || APP_ORIGIN.test(origin) ? next() : context.text('Only for pages of localhost', 403)
  })
  app.use(allCalls, cors({ exposeHeaders: ['x-server-timestamp', 'date'], maxAge: TWO_HOURS }))
  app.use(allCalls, async (context, next) => {
    await next()
    context.header('x-server-timestamp', String(backend.now()))
  })

  const answered = new Map<string, Answer>()
  /** A browser sends a call again by itself when its connection breaks. What it has changed isn't changed twice. */
  function answerOnce(envelope: string | undefined, carryOut: () => Carried): Answer {
    const known = envelope && answered.get(envelope)
    if (known) return { ...known }
    const { answer, isRepeatable } = carryOut()
    if (envelope && !isRepeatable) {
      answered.set(envelope, answer)
      setTimeout(() => answered.delete(envelope), REPEATED_WITHIN).unref()
    }
    return { ...answer }
  }

  app.post(`${API_PREFIX}:path{.+}`, async (context) => {
    const path = context.req.param('path')
    const { sealing_key } = backend.state.settings
    const opened = path === KEY_PATH ? inClear : openSealed(await readBody(context.env.incoming), sealing_key)
    const { headers } = context.req.raw
    const entry = backend.note(path, headers, opened.content, opened.envelope)
    const fault = backend.controls.faultFor(path, true)
    return underFault(backend, context, fault, async () => {
      const answer =
        faultyAnswer(fault) ??
        answerOnce(opened.envelope?.ephem_pub, () => carryOut(backend, path, opened.content, headers))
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

function faultyAnswer(fault?: Fault): Answer | undefined {
  const code = fault?.code ?? fault?.status
  return code ? { code, message: fault?.message, reason: fault?.reason } : undefined
}

interface Carried {
  answer: Answer
  /** To carry it out again does no harm. */
  isRepeatable: boolean
}

/** What the call has changed is on the disk when this returns; what fails has changed nothing. */
function carryOut(backend: Backend, path: string, content: string, headers: Headers): Carried {
  const { state, store } = backend
  const mayWait = isPath(path) && specialOf(path).mayWait
  try {
    store.keep(() => {
      removeExpired(state, backend.now() / 1000)
      endRecognitions(backend)
    }, true)
    return store.keep(() => {
      const answer = answerTo(backend, path, content, headers)
      // A search notes its keyword, and may answer thousands of moments: too much to remember.
      const isReading = mayWait && answer.code === 200
      return { answer, isRepeatable: isReading || !state.isChanged }
    }, mayWait)
  } catch (error) {
    return { answer: failure(error), isRepeatable: true }
  }
}

/** A refusal counts as an answer: it may have noted a wrong try. */
function answerTo(backend: Backend, path: string, content: string, headers: Headers): Answer {
  try {
    if (!isPath(path)) refuse('接口不存在', 404)
    const handler: Handler = handlers[path]
    const request = parseJson(content)
    const caller = admit(backend, path, request, headers)
    const act = () => (handler.answer(handler.read(request) as never, caller) ?? {}) as object
    const data = once(caller, path, content, act)
    return { code: 200, message: 'ok', data: withCounts(data, backend.state.settings.counts) }
  } catch (error) {
    if (error instanceof Refusal) return failure(error)
    throw error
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
