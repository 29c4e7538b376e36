import { setTimeout as sleep } from 'node:timers/promises'
import type { HttpBindings } from '@hono/node-server'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { Context, MiddlewareHandler } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import type { Backend } from '../records/backend'
import type { Fault, FaultyService } from '../records/controls'

export type Env = { Bindings: HttpBindings }

/** Breaks off after the head of an answer: without one, browsers would send the call once more. */
const cut = ({ env: { incoming, outgoing } }: Context<Env>) => {
  outgoing.writeHead(200, { 'Content-Length': 1 })
  outgoing.flushHeaders()
  setImmediate(() => incoming.socket.destroy())
  return RESPONSE_ALREADY_SENT
}

/** Answers as `carryOut` does, but late, held or not at all when a test has set that. */
export async function underFault(
  backend: Backend,
  context: Context<Env>,
  fault: Fault | undefined,
  carryOut: () => Promise<Response>,
): Promise<Response> {
  if (!fault) return carryOut()
  if (fault.cut === 'before') return cut(context)
  // From here on, because a test may release it while it is carried out.
  const released = fault.hold && backend.controls.hold(fault.id)
  const answer = await carryOut()
  if (fault.delay) await sleep(fault.delay)
  await released
  return fault.cut === 'after' ? cut(context) : answer
}

/** The same for a service that isn't reached by sealed calls: "storage", "map", "web" … */
export const faulty =
  (backend: Backend, service: FaultyService): MiddlewareHandler<Env> =>
  async (context, next) => {
    const fault = backend.controls.faultFor(service)
    return underFault(backend, context, fault, async () => {
      if (fault?.status) return context.text(fault.message ?? '', fault.status as ContentfulStatusCode)
      await next()
      return context.res
    })
  }
