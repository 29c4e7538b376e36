import { createECDH, randomBytes } from 'node:crypto'
import type { UpdateCheckResponse } from '../contract/device'
import type * as records from './records'
import { Table } from './table'

/** What tests may turn; a real service has these in its configuration. */
export const defaultSettings = {
  /** Codes that are sent differ, else they are "1234" and "123456". */
  random_codes: false,
  /** Seconds. */
  access_life: 7200,
  credential_life: 3600,
  recognition_ms: 3000,
  channel_visible: true,
  counts: 'number' as 'number' | 'text' | 'missing',
  key_form: 'der' as 'der' | 'bare',
  /** Milliseconds between the wall clock and the clock of the services. */
  clock_offset: 0,
}

const newSecrets = () => ({ sealing_key: newSealingKey(), token_secret: randomBytes(32).toString('base64') })

export const newSealingKey = () => {
  const pair = createECDH('prime256v1')
  pair.generateKeys()
  return pair.getPrivateKey('base64')
}

export const emptyState = () => ({
  settings: { ...defaultSettings },
  secrets: newSecrets(),
  /** Answers that a test has ordered. */
  ordered: {} as { update?: UpdateCheckResponse; unread_count?: number },

  accounts: new Table<records.Account>(),
  follows: new Table<records.Follow>(),
  searches: new Table<records.SearchKeyword>(),
  feedback: new Table<records.Feedback>(),
  colleges: new Table<records.College>(),

  sessions: new Table<records.Session>(),
  refreshTokens: new Table<records.RefreshToken>(),
  codes: new Table<records.Code>(),
  oneTimeTokens: new Table<records.OneTimeToken>(),
  /** The carrier's sign-in tokens that were used. */
  spentTokens: new Table<records.Stored>(),
  devices: new Table<records.Device>(),
  outbox: new Table<records.Message>(),
  greetings: new Table<records.Greeting>(),

  moments: new Table<records.StoredMoment>(),
  tags: new Table<records.Arranged>(),
  topics: new Table<records.StoredTopic>(),
  topicFollows: new Table<records.TopicFollow>(),
  likes: new Table<records.Reaction>(),
  collections: new Table<records.Reaction>(),
  reports: new Table<records.Reaction>(),
  comments: new Table<records.Comment>(),
  commentLikes: new Table<records.CommentLike>(),
  imageTasks: new Table<records.ImageTask>(),

  keyDays: new Table<records.StoredKeyDay>(),
  categories: new Table<records.StoredCategory>(),

  vaults: new Table<records.Vault>(),
  vaultTokens: new Table<records.VaultToken>(),
  folders: new Table<records.StoredFolder>(),
  vaultItems: new Table<records.VaultItem>(),
  objects: new Table<records.StoredObject>(),

  heirs: new Table<records.StoredHeir>(),
  handOvers: new Table<records.HandOver>(),
  grants: new Table<records.Grant>(),
})

export type State = ReturnType<typeof emptyState>

/** Reads a state written by any earlier version: what it didn't know yet begins empty. */
export function parseState(text: string): State {
  const saved = JSON.parse(text) as Record<string, object>
  const state = emptyState()
  for (const [name, fresh] of Object.entries(state)) {
    const known = saved[name]
    if (!known) continue
    const value = fresh instanceof Table ? new Table(known as records.Stored[]) : { ...fresh, ...known }
    Object.assign(state, { [name]: value })
  }
  return state
}

/** The fields by which a record hangs on another. */
const TIES = ['id', 'owner', 'user', 'session', 'followed', 'topic', 'moment', 'comment', 'parent', 'heir']

/** Removes a record with all that hangs on it: a moment with its comments, an account with everything it owns. */
export function removeWithAll(state: State, id: string): void {
  const tables = Object.values(state).filter((part): part is Table<records.Stored> => part instanceof Table)
  const gone = new Set([id])
  const hangsOnThem = (record: object) =>
    Object.entries(record).some(([field, value]) => TIES.includes(field) && gone.has(value as string))
  for (let known = 0; known < gone.size;) {
    known = gone.size
    for (const table of tables)
      for (const record of table.values())
        if (hangsOnThem(record)) {
          table.delete(record.id)
          gone.add(record.id)
        }
  }
}

/** Ends what has run out: codes, tokens, sessions, and accounts whose owner didn't come back in time. */
export function removeExpired(state: State, now: number): void {
  for (const table of [
    state.codes,
    state.oneTimeTokens,
    state.refreshTokens,
    state.vaultTokens,
    state.sessions,
  ])
    for (const { id, expires_at } of table.values()) if (expires_at <= now) table.delete(id)
  for (const { id, closes_at } of state.accounts.values())
    if (closes_at && closes_at <= now) removeWithAll(state, id)
}
