/** What tests may do to the services. Mounted only when a setting allows it. */
import { Hono } from 'hono'
import type { UpdateCheckResponse } from '../contract/device'
import type { SiteNotification } from '../contract/session'
import type { Backend } from './backend'
import { Caller } from './call'
import { handOver } from './calls/inheritance'
import type { Env } from './faults'
import { parseJson } from './forms'
import type { Fault } from './orders'
import type { Stored } from './records'
import { sendReminders } from './reminders'
import { newId } from './secrets'
import type { SeedName } from './seed'
import { defaultSettings, newSealingKey, removeWithAll, type State } from './state'
import { Table } from './table'

type SessionOrder =
  'expire' | 'revoke' | 'invalid' | 'unverify' | 'vault_expire' | 'vault_lock' | 'inherit_end'

interface Orders {
  fault: Omit<Fault, 'id'>
  release: { id?: string }
  clear: object
  session: { phone: string; do: SessionOrder; seconds?: number }
  clock: { offset: number }
  settings: Partial<typeof defaultSettings> & { new_key?: boolean }
  next: { what: 'recognition' | 'ocr' | 'link' | 'title' | 'image' | 'socket'; value: unknown }
  update: UpdateCheckResponse
  notify: { notifications?: SiteNotification[]; unread_count?: number }
  handover: { phone: string }
  reset: { seed?: SeedName }
}

const accountOf = (state: State, phone: string) => {
  const account = state.accounts.find((one) => one.phone === phone)
  if (!account) throw new Error(`No account has the phone number ${phone}.`)
  return account
}

const orders: { [Name in keyof Orders]: (order: Orders[Name], backend: Backend) => object | void } = {
  fault(order, { orders }) {
    const fault = { ...order, id: newId() }
    orders.order(fault)
    return { id: fault.id }
  },
  release: ({ id }, { orders }) => orders.release(id),
  clear: (_, { orders }) => orders.clear(),

  session({ phone, do: order, seconds = 300 }, backend) {
    const { state } = backend
    const account = accountOf(state, phone)
    const isTheirs = ({ owner }: { owner: string }) => owner === account.id
    const end = (records: Stored[]) => records.forEach(({ id }) => removeWithAll(state, id))
    const sessions = state.sessions.filter(isTheirs)
    const vault = state.vaults.get(account.id)
    const carryOut: Record<SessionOrder, () => void> = {
      expire: () => sessions.forEach((session) => session.generation++),
      revoke: () => end(sessions),
      invalid: () => sessions.forEach((session) => (session.is_invalid = true)),
      unverify: () => delete account.real_name,
      vault_expire: () => end(state.vaultTokens.filter(isTheirs)),
      vault_lock: () => vault && (vault.locked_until = Math.floor(backend.now() / 1000) + seconds),
      inherit_end: () => end(state.grants.filter(({ user }) => user === account.id)),
    }
    carryOut[order]()
  },

  clock({ offset }, { state }) {
    state.settings.clock_offset = offset
  },
  settings({ new_key, ...settings }, { state }) {
    Object.assign(state.settings, settings)
    if (new_key) state.secrets.sealing_key = newSealingKey()
  },
  next: ({ what, value }, { orders }) => orders.orderOutcome(what, value),

  update(update, { state, webOrigin }) {
    state.ordered.update = { url: `${webOrigin}/packages/mivra-${update.version}.wgt`, ...update }
  },
  notify({ notifications, unread_count }, { state }) {
    if (unread_count !== undefined) state.ordered.unread_count = unread_count
    if (!notifications) return
    state.greetings.clear()
    for (const owner of state.accounts.keys())
      for (const { title = '', content = '', icon = '' } of notifications)
        state.greetings.add({ id: newId(), owner, title, content, icon, answered: 0 })
  },
  handover: ({ phone }, backend) => ({
    heirs: handOver(new Caller(backend, new Headers()), accountOf(backend.state, phone).id),
  }),
  reset({ seed = 'demo' }, backend) {
    backend.orders.clear()
    const { secrets } = backend.state
    backend.store.state = { ...backend.seeded(seed), secrets }
  },
}

export function controls(backend: Backend): Hono<Env> {
  const app = new Hono<Env>()

  app.use(async (context, next) => {
    const origin = context.req.header('origin')
    if (origin && origin !== backend.apiOrigin) return context.text('Only for tests', 403)
    await next()
    backend.store.changed()
  })
  app.onError((error, context) => context.json({ error: error.message }, 400))

  for (const [name, order] of Object.entries(orders))
    app.post(`/${name}`, async (context) => {
      const body = (await context.req.text()) || '{}'
      return context.json(
        (order as (order: object, backend: Backend) => object | void)(JSON.parse(body), backend) ?? {},
      )
    })

  app.get('/log', (context) =>
    context.json(
      backend.orders.log.map((entry) => ({ ...entry, body: parseJson(entry.body) ?? entry.body })),
    ),
  )
  app.get('/outbox', (context) => {
    sendReminders(backend)
    return context.json(backend.state.outbox)
  })
  // `record` names a collection; with `phone` only what that user owns, with `id` that one.
  app.get('/state', (context) => {
    const { phone, record = 'accounts', id } = context.req.query()
    const table = Object.entries(backend.state).find(([name]) => name === record)?.[1]
    if (!(table instanceof Table)) return context.json({ error: `No collection ${record}` }, 404)
    const owner = phone && accountOf(backend.state, phone).id
    const records: { id: string; owner?: string }[] = table.toJSON()
    return context.json(
      records.filter((one) => (!id || one.id === id) && (!owner || [one.id, one.owner].includes(owner))),
    )
  })
  return app
}
