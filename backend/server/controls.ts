/** What tests may do to the services. Mounted only when a setting allows it. */
import { Hono } from 'hono'
import type { UpdateCheckResponse } from '../../contract/device'
import type { SiteNotification } from '../../contract/session'
import { Caller } from '../calls/call'
import { parseJson } from '../calls/forms'
import { handOver } from '../calls/inheritance'
import { sendReminders } from '../calls/key-days/reminders'
import type { Backend } from '../records/backend'
import { blankSettings } from '../records/blanks'
import type { Fault } from '../records/orders'
import type { Stored } from '../records/records'
import { newId, newSealingKey } from '../records/secrets'
import { removeWithAll, type State } from '../records/state'
import { seed as seeded, type SeedName } from '../seed'
import type { Env } from './faults'

type SessionOrder =
  'expire' | 'revoke' | 'invalid' | 'unverify' | 'vault_expire' | 'vault_lock' | 'inherit_end'

interface Orders {
  fault: Omit<Fault, 'id'>
  release: { id?: string }
  clear: object
  session: { phone: string; do: SessionOrder; seconds?: number }
  clock: { offset: number }
  settings: Partial<typeof blankSettings> & { new_key?: boolean }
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
      expire: () =>
        sessions.forEach(({ id, generation }) => state.sessions.change(id, { generation: generation + 1 })),
      revoke: () => end(sessions),
      invalid: () => sessions.forEach(({ id }) => state.sessions.change(id, { is_invalid: true })),
      unverify: () => state.accounts.change(account.id, { real_name: undefined }),
      vault_expire: () => end(state.vaultTokens.filter(isTheirs)),
      vault_lock: () =>
        vault && state.vaults.change(vault.id, { locked_until: Math.floor(backend.now() / 1000) + seconds }),
      inherit_end: () => end(state.grants.filter(({ user }) => user === account.id)),
    }
    carryOut[order]()
  },

  clock({ offset }, { state }) {
    state.configure({ clock_offset: offset })
  },
  settings({ new_key, ...settings }, { state }) {
    state.configure({ ...settings, ...(new_key && { sealing_key: newSealingKey() }) })
  },
  next: ({ what, value }, { orders }) => orders.orderOutcome(what, value),

  update(update, { state, webOrigin }) {
    state.configure({ update: { url: `${webOrigin}/packages/mivra-${update.version}.wgt`, ...update } })
  },
  notify({ notifications, unread_count }, { state }) {
    if (unread_count !== undefined) state.configure({ unread_count })
    if (!notifications) return
    for (const { id } of state.greetings.values()) state.greetings.delete(id)
    for (const { id: owner } of state.accounts.values())
      for (const { title = '', content = '', icon = '' } of notifications)
        state.greetings.add({ id: newId(), owner, title, content, icon, answered: 0 })
  },
  handover: ({ phone }, backend) => ({
    heirs: handOver(new Caller(backend, new Headers()), accountOf(backend.state, phone).id),
  }),
  reset({ seed = 'demo' }, backend) {
    backend.orders.clear()
    const { sealing_key, token_secret } = backend.state.settings
    const state = seeded(seed, backend.webOrigin)
    state.configure({ sealing_key, token_secret })
    backend.store.replace(state)
  },
}

export function controls(backend: Backend): Hono<Env> {
  const app = new Hono<Env>()

  app.use(async (context, next) => {
    const origin = context.req.header('origin')
    if (origin && origin !== backend.apiOrigin) return context.text('Only for tests', 403)
    return next()
  })
  app.onError((error, context) => context.json({ error: error.message }, 400))

  for (const [name, order] of Object.entries(orders))
    app.post(`/${name}`, async (context) => {
      const body = JSON.parse((await context.req.text()) || '{}') as object
      const carryOut = order as (order: object, backend: Backend) => object | void
      return context.json(backend.store.keep(() => carryOut(body, backend)) ?? {})
    })

  app.get('/log', (context) =>
    context.json(
      backend.orders.log.map((entry) => ({ ...entry, body: parseJson(entry.body) ?? entry.body })),
    ),
  )
  app.get('/outbox', (context) => {
    backend.store.keep(() => sendReminders(backend))
    return context.json(backend.state.outbox.values())
  })
  // `record` names a collection; with `phone` only what that user owns, with `id` that one.
  app.get('/state', (context) => {
    const { phone, record = 'accounts', id } = context.req.query()
    const table = new Map(backend.state.tables()).get(record)
    if (!table) return context.json({ error: `No collection ${record}` }, 404)
    const owner = phone && accountOf(backend.state, phone).id
    const records: { id: string; owner?: string }[] = table.values()
    return context.json(
      records.filter((one) => (!id || one.id === id) && (!owner || [one.id, one.owner].includes(owner))),
    )
  })
  return app
}
