/** What tests may do to the services. Mounted only when a setting allows it. */
import { Hono } from 'hono'
import { UPDATE_METHOD, UPDATE_TYPE, type UpdateCheckResponse } from '../../contract/device'
import { REASON } from '../../contract/envelope'
import type { SiteNotification } from '../../contract/session'
import { handlers } from '../calls'
import { Caller, type FormsOf } from '../calls/call'
import {
  flag,
  type Form,
  type Forms,
  list,
  maybe,
  number,
  oneOf,
  parseJson,
  phone,
  record,
  text,
} from '../calls/forms'
import { handOver } from '../calls/inheritance'
import { sendReminders } from '../calls/key-days/reminders'
import { badForm } from '../calls/refusal'
import { LOCK_TIME } from '../calls/vault/vault'
import type { Backend } from '../records/backend'
import { blankSettings } from '../records/blanks'
import { type Fault, FAULTY_SERVICES, type Outcomes } from '../records/controls'
import type { Stored } from '../records/records'
import { newId, newSealingKey } from '../records/secrets'
import { removeWithAll, type State } from '../records/state'
import { seed as seeded, type SeedName } from '../seed'
import type { Env } from './faults'
import { signatureOf } from './sites/packages'

const SESSION_CHANGES = [
  'expire',
  'revoke',
  'invalid',
  'unverify',
  'vault_expire',
  'vault_lock',
  'inherit_end',
] as const
type SessionChange = (typeof SESSION_CHANGES)[number]

/** What a test may post under "/stand-in/", by the last part of the path. */
export interface ControlRequests {
  fault: Partial<Omit<Fault, 'id'>> & Pick<Fault, 'path'>
  /** Lets the answers go that a fault holds; without `id` all. */
  release: { id?: string }
  /** Ends all faults. */
  clear: object
  session: { phone: string; do: SessionChange; seconds?: number }
  /** Milliseconds. */
  clock: { offset: number }
  settings: Partial<Omit<typeof blankSettings, 'update' | 'unread_count'>> & { new_key?: boolean }
  /** What a played service answers the next time. */
  next: { what: keyof Outcomes; value: Outcomes[keyof Outcomes] }
  update: UpdateCheckResponse
  notify: { notifications?: SiteNotification[]; unread_count?: number }
  handover: { phone: string }
  reset: { seed?: SeedName }
}

interface Control<Request> {
  read: (request: object) => object
  carryOut: (request: never, backend: Backend) => object | void
  /** For the compiler only. */
  request?: Request
}

/** Takes what has exactly these fields. What is misspelt would never do anything, and the test would go on. */
function control<Request, F extends FormsOf<Request> & Forms>(
  forms: F,
  carryOut: (request: Request, backend: Backend) => object | void,
): Control<Request> {
  const read = (request: object) => {
    const unknown = Object.keys(request).find((field) => !Object.hasOwn(forms, field))
    if (unknown) throw new Error(`There is no field "${unknown}".`)
    const fields = Object.entries(forms).map(([field, form]) => {
      const value = (request as Record<string, unknown>)[field]
      try {
        return [field, form(value)] as const
      } catch {
        throw new Error(`"${field}" can't be ${JSON.stringify(value)}.`)
      }
    })
    return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
  }
  return { read, carryOut }
}

const nothing: Form<null | undefined> = (value) => {
  if (value !== null && value !== undefined) throw badForm()
  return value
}

const accountOf = (state: State, phone: string) => {
  const account = state.accounts.find((one) => one.phone === phone)
  if (!account) throw new Error(`No account has the phone number ${phone}.`)
  return account
}

const controlsByName: { [Name in keyof ControlRequests]: Control<ControlRequests[Name]> } = {
  fault: control(
    {
      path: oneOf(['*', ...FAULTY_SERVICES, ...Object.keys(handlers)]),
      times: maybe(number),
      delay: maybe(number),
      status: maybe(number),
      code: maybe(number),
      message: maybe(text),
      reason: maybe(oneOf(REASON)),
      data: nothing,
      cut: maybe(oneOf(['before', 'after'] as const)),
      hold: maybe(flag),
      plain: maybe(flag),
    },
    ({ path, times = 0, ...effects }, { controls }) => {
      if (!Object.keys(effects).length) throw new Error('This fault changes nothing.')
      const fault = { id: newId(), path, times, ...effects }
      controls.addFault(fault)
      return { id: fault.id }
    },
  ),
  release: control({ id: maybe(text) }, ({ id }, { controls }) => controls.release(id)),
  clear: control({}, (_, { controls }) => controls.clear()),

  session: control(
    { phone, do: oneOf(SESSION_CHANGES), seconds: maybe(number) },
    ({ phone, do: change, seconds = LOCK_TIME }, backend) => {
      const { state } = backend
      const account = accountOf(state, phone)
      const isTheirs = ({ owner }: { owner: string }) => owner === account.id
      const end = (records: Stored[]) => records.forEach(({ id }) => removeWithAll(state, id))
      const sessions = state.sessions.filter(isTheirs)
      const vault = state.vaults.get(account.id)
      const locked_until = Math.floor(backend.now() / 1000) + Math.min(seconds, LOCK_TIME)
      const carryOut: Record<SessionChange, () => void> = {
        expire: () =>
          sessions.forEach(({ id, generation }) => state.sessions.change(id, { generation: generation + 1 })),
        revoke: () => end(sessions),
        invalid: () => sessions.forEach(({ id }) => state.sessions.change(id, { is_invalid: true })),
        unverify: () => state.accounts.change(account.id, { real_name: undefined }),
        vault_expire: () => end(state.vaultTokens.filter(isTheirs)),
        vault_lock: () => vault && state.vaults.change(vault.id, { locked_until }),
        inherit_end: () => end(state.grants.filter(({ user }) => user === account.id)),
      }
      carryOut[change]()
    },
  ),

  clock: control({ offset: number }, ({ offset }, { state }) => state.configure({ clock_offset: offset })),
  settings: control(
    {
      random_codes: maybe(flag),
      access_life: maybe(number),
      credential_life: maybe(number),
      recognition_ms: maybe(number),
      channel_visible: maybe(flag),
      counts: maybe(oneOf(['number', 'text', 'missing'] as const)),
      key_form: maybe(oneOf(['der', 'bare'] as const)),
      clock_offset: maybe(number),
      new_key: maybe(flag),
    },
    ({ new_key, ...settings }, { state }) =>
      state.configure({ ...settings, ...(new_key && { sealing_key: newSealingKey() }) }),
  ),
  next: control(
    {
      what: oneOf(['recognition', 'ocr', 'link', 'title', 'image', 'socket'] as const),
      value: (value) => value as never,
    },
    ({ what, value }, { controls }) => controls.addOutcome(what, value),
  ),

  update: control(
    {
      version: maybe(text),
      content: maybe(text),
      has_update: maybe(flag),
      url: maybe(text),
      update_type: maybe(oneOf(UPDATE_TYPE)),
      update_method: maybe(oneOf(UPDATE_METHOD)),
      signature: maybe(text),
    },
    (update, { state, webOrigin }) => {
      const name = `mivra-${update.version}.wgt`
      const offer = { url: `${webOrigin}/packages/${name}`, signature: signatureOf(name) }
      state.configure({ update: { ...offer, ...update } })
    },
  ),
  notify: control(
    {
      notifications: maybe(list(record({ title: text, content: text, icon: text }))),
      unread_count: maybe(number),
    },
    ({ notifications, unread_count }, { state }) => {
      if (unread_count !== undefined) state.configure({ unread_count })
      if (!notifications) return
      for (const { id } of state.greetings.values()) state.greetings.delete(id)
      for (const { id: owner } of state.accounts.values())
        for (const { title = '', content = '', icon = '' } of notifications)
          state.greetings.add({ id: newId(), owner, title, content, icon, answered: 0 })
    },
  ),
  handover: control({ phone }, ({ phone }, backend) => ({
    heirs: handOver(new Caller(backend, new Headers()), accountOf(backend.state, phone).id),
  })),
  reset: control({ seed: maybe(oneOf(['demo', 'empty', 'edge'] as const)) }, ({ seed = 'demo' }, backend) => {
    backend.controls.clear()
    const { sealing_key, token_secret } = backend.state.settings
    const state = seeded(seed, backend.webOrigin)
    state.configure({ sealing_key, token_secret })
    backend.store.replace(state)
  }),
}

export function controls(backend: Backend): Hono<Env> {
  const app = new Hono<Env>()

  app.use(async (context, next) => {
    const origin = context.req.header('origin')
    if (origin && origin !== backend.apiOrigin) return context.text('Only for tests', 403)
    return next()
  })
  app.onError((error, context) => context.json({ error: error.message }, 400))

  for (const [name, { read, carryOut }] of Object.entries<Control<unknown>>(controlsByName))
    app.post(`/${name}`, async (context) => {
      const request = read(JSON.parse((await context.req.text()) || '{}') as object)
      return context.json(backend.store.keep(() => carryOut(request as never, backend)) ?? {})
    })

  app.get('/log', (context) =>
    context.json(
      backend.controls.log.map((entry) => ({ ...entry, body: parseJson(entry.body) ?? entry.body })),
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
