import * as blanks from './blanks'
import { keysIn } from './objects'
import type * as records from './records'
import { newSealingKey, newToken } from './secrets'
import { Table } from './table'

/** All that the services remember. */
export class State {
  /** Holds one record. */
  readonly setup = new Table<records.Settings>(blanks.blankSettings)

  readonly accounts = new Table<records.Account>(blanks.blankAccount)
  readonly follows = new Table<records.Follow>()
  readonly searches = new Table<records.SearchKeyword>()
  readonly feedback = new Table<records.Feedback>()
  readonly colleges = new Table<records.College>()

  readonly sessions = new Table<records.Session>()
  readonly refreshTokens = new Table<records.RefreshToken>()
  readonly codes = new Table<records.Code>()
  readonly oneTimeTokens = new Table<records.OneTimeToken>()
  /** The carrier's sign-in tokens that were used. */
  readonly spentTokens = new Table<records.Stored>()
  readonly devices = new Table<records.Device>()
  readonly outbox = new Table<records.Message>()
  readonly greetings = new Table<records.Greeting>()

  readonly moments = new Table<records.StoredMoment>(blanks.blankMoment)
  readonly tags = new Table<records.Arranged>(blanks.blankTag)
  readonly topics = new Table<records.StoredTopic>()
  readonly topicFollows = new Table<records.TopicFollow>()
  readonly likes = new Table<records.Reaction>()
  readonly collections = new Table<records.Reaction>()
  readonly reports = new Table<records.Reaction>()
  readonly comments = new Table<records.Comment>()
  readonly commentLikes = new Table<records.CommentLike>()
  readonly imageTasks = new Table<records.ImageTask>()

  readonly keyDays = new Table<records.StoredKeyDay>(blanks.blankKeyDay)
  readonly categories = new Table<records.StoredCategory>(blanks.blankCategory)

  readonly vaults = new Table<records.Vault>()
  readonly vaultTokens = new Table<records.VaultToken>()
  readonly folders = new Table<records.StoredFolder>(blanks.blankFolder)
  readonly vaultItems = new Table<records.VaultItem>(blanks.blankVaultItem)
  readonly objects = new Table<records.StoredObject>()

  readonly heirs = new Table<records.StoredHeir>(blanks.blankHeir)
  readonly handOvers = new Table<records.HandOver>()
  readonly grants = new Table<records.Grant>()

  get settings(): Readonly<records.Settings> {
    return this.setup.get('settings')!
  }

  configure(changes: Partial<records.Settings>): void {
    this.setup.change('settings', changes)
  }

  /** Every table by its name. */
  tables(): [string, Table<records.Stored>][] {
    return Object.entries(this) as [string, Table<records.Stored>][]
  }
}

/** Without any record but the settings, and with keys of its own. */
export function emptyState(): State {
  const state = new State()
  const secrets = { sealing_key: newSealingKey(), token_secret: newToken() }
  state.setup.add({ ...blanks.blankSettings, ...secrets, id: 'settings' })
  return state
}

/** The fields by which a record hangs on another. */
const TIES = ['id', 'owner', 'user', 'session', 'followed', 'topic', 'moment', 'comment', 'parent', 'heir']

/**
 * Removes a record with all that hangs on it: a moment with its comments, an account with everything it owns. With them
 * go the stored objects of their owners that no other record names.
 */
export function removeWithAll(state: State, id: string): void {
  const tables = state.tables().map(([, table]) => table)
  const gone = new Map<string, records.Stored>()
  const ids = new Set([id])
  for (let known = 0; known < ids.size;) {
    known = ids.size
    for (const table of tables)
      for (const record of table.values())
        if (TIES.some((tie) => ids.has((record as unknown as Record<string, string>)[tie]!))) {
          table.delete(record.id)
          gone.set(record.id, record)
          ids.add(record.id)
        }
  }

  const named = new Map([...gone.values()].flatMap((record) => keysIn(record).map((key) => [key, record])))
  if (!named.size) return
  for (const table of tables)
    for (const record of table.values()) for (const key of keysIn(record)) named.delete(key)
  for (const [key, record] of named) {
    const { owner } = record as records.Owned
    // A video's frame is kept beside it.
    const isOf = (object: records.StoredObject) => object.id === key || object.id.startsWith(`${key}?`)
    for (const object of state.objects.filter((one) => one.owner === owner && isOf(one)))
      state.objects.delete(object.id)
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
