import * as blanks from './blanks'
import { FRAME, keysIn } from './objects'
import type * as records from './records'
import { newSealingKey, newToken } from './secrets'
import { objectName, Table } from './table'

/** All that the services remember. */
export class State {
  /** Read first: the addresses in all other records are those of these. */
  readonly objects = new Table<records.StoredObject>()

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
  readonly givenAnswers = new Table<records.GivenAnswer>()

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
  readonly recognitions = new Table<records.Recognition>()
  readonly categories = new Table<records.StoredCategory>(blanks.blankCategory)

  readonly vaults = new Table<records.Vault>()
  readonly vaultTokens = new Table<records.VaultToken>()
  readonly folders = new Table<records.StoredFolder>(blanks.blankFolder)
  readonly vaultItems = new Table<records.VaultItem>(blanks.blankVaultItem)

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

  /** Whether the running call has changed anything. */
  get isChanged(): boolean {
    return this.tables().some(([, table]) => table.isChanged)
  }
}

/** Without any record but the settings, and with keys of its own. */
export function emptyState(): State {
  const state = new State()
  const secrets = { sealing_key: newSealingKey(), token_secret: newToken() }
  state.setup.add({ ...blanks.blankSettings, ...secrets, id: 'settings' })
  return state
}

/** Removes a record with all that hangs on it: a moment with its comments, an account with everything it owns. */
export function removeWithAll(state: State, id: string): void {
  const tables = state.tables().map(([, table]) => table)
  const ids = [id]
  for (const id of ids)
    for (const table of tables)
      for (const record of table.naming(id)) {
        table.delete(record.id)
        if (record.id !== id) ids.push(record.id)
      }
}

const ownerOf = (record: records.Stored) => (record as Partial<records.Owned>).owner ?? record.id

/** Those whose records show a stored object. */
const ownersShowing = (state: State, key: string) =>
  state.tables().flatMap(([, table]) => table.naming(objectName(key)).map(ownerOf))

/** Gives a stored object to somebody else who shows it, as in a story that he has taken over. Nobody gets a vault's. */
function passOn(state: State, { id, owner, is_vault }: records.StoredObject): boolean {
  const next = is_vault ? undefined : ownersShowing(state, id).find((other) => other !== owner)
  if (!next) return false
  for (const object of state.objects.pick([id, id + FRAME])) state.objects.change(object.id, { owner: next })
  return true
}

/**
 * Ends a call: a stored object goes with the last record that shows it. One that its owner hasn't shown yet, such as a
 * photo for a draft, stays, whatever others write about its address.
 */
export function removeUnshownObjects(state: State): void {
  for (const record of state.tables().flatMap(([, table]) => table.replaced()))
    for (const key of keysIn(record)) {
      const object = state.objects.get(key)
      if (object?.owner !== ownerOf(record) || ownersShowing(state, key).includes(object.owner)) continue
      if (!passOn(state, object)) for (const id of [key, key + FRAME]) state.objects.delete(id)
    }
}

/** Nobody may have started the services for some time after an account should have ended. Seconds. */
const LONGEST_DELAY = 30 * 24 * 3600

/** An account that is being closed ends after this time, unless its owner signs in before. Seconds. */
export const CLOSING_TIME = 7 * 24 * 3600

/** Ends what has run out: codes, tokens, sessions, and accounts whose owner didn't come back in time. */
export function removeExpired(state: State, now: number): void {
  for (const table of [
    state.codes,
    state.oneTimeTokens,
    state.refreshTokens,
    state.vaultTokens,
    state.sessions,
    state.givenAnswers,
  ])
    for (const { id, expires_at } of table.values()) if (expires_at <= now) table.delete(id)
  for (const { id, closes_at } of state.accounts.values()) {
    if (!closes_at) continue
    // A clock that is years off must not delete anybody: seen from it, the time to come back begins anew.
    const isFarOff = closes_at > now + CLOSING_TIME || closes_at < now - LONGEST_DELAY
    if (isFarOff) state.accounts.change(id, { closes_at: now + CLOSING_TIME })
    else if (closes_at <= now) {
      for (const object of state.objects.naming(id)) passOn(state, object)
      removeWithAll(state, id)
    }
  }
}
