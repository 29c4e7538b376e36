import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { open, type RootDatabase } from 'lmdb'
import { addBuiltIns } from './accounts'
import { readFormerState, renamed } from './former-state'
import { followPort } from './objects'
import type { Stored } from './records'
import { hashOf } from './secrets'
import { removeUnshownObjects, State } from './state'

/** A record lies under its table's name and its position there. */
type Key = [table: string, position: number]

const RECORDS = 'records.mdb'

/** Why the services can't start on a folder, in words for whoever starts them. */
export class UnusableData extends Error {
  constructor(folder: string, cause: unknown) {
    super(`${folder} can't be used. ${(cause as Error).message}`, { cause })
  }
}

const RECORDS_MISSING =
  `It holds photos and files, but "${RECORDS}" is missing or empty. Nothing was changed: put that file back, or move ` +
  'the folder away to begin anew.'

const IN_USE =
  'Another copy of the services is running on it. To run both, set BACKEND_DATA to another folder, for example ' +
  '.data/second.'

// `overlappingSync` would answer a change before it is on the disk.
export const openRecords = (folder: string): RootDatabase<string, Key> =>
  open({ path: join(folder, RECORDS), encoding: 'string', overlappingSync: false })

/** Refuses records that another process has open. The list of readers has a line for each, headed by its id. */
export function ensureUnused(records: RootDatabase): void {
  records.readerCheck()
  const readers = String(records.readerList()).match(/^\s*\d+(?=\s)/gm) ?? []
  if (readers.some((id) => Number(id) !== process.pid)) throw new Error(IN_USE)
}

/** Everything that the services keep on the disk: their records, and the files of stored objects. */
export class Store {
  #state = new State()
  readonly #records: RootDatabase<string, Key>
  readonly #files: string
  #removal = Promise.resolve()

  constructor(folder: string, webOrigin: string, makeFirst: () => State) {
    this.#files = join(folder, 'objects')
    try {
      mkdirSync(this.#files, { recursive: true, mode: 0o700 })
      this.#records = openRecords(folder)
      // Only the user of this machine who has started the services may read them.
      chmodSync(this.#files, 0o700)
      for (const file of [RECORDS, `${RECORDS}-lock`]) chmodSync(join(folder, file), 0o600)
      this.#load(webOrigin)
      ensureUnused(this.#records)

      const former = join(folder, 'state.json')
      if (this.#state.setup.size) this.#removeStrayFiles()
      else if (existsSync(former)) this.replace(readFormerState(readFileSync(former, 'utf8'), webOrigin))
      else if (readdirSync(this.#files).length) throw new Error(RECORDS_MISSING)
      else this.replace(makeFirst())
      this.keep(() => this.#state.accounts.values().forEach(({ id }) => addBuiltIns(this.#state, id)), true)
      rmSync(former, { force: true })
    } catch (error) {
      throw new UnusableData(folder, error)
    }
  }

  get state(): State {
    return this.#state
  }

  /**
   * Carries out a change whole or, when it fails or the disk is full, not at all. Once this returns, nothing that ends
   * the services can take it back. With `mayWait` a full disk fails nothing: the change is saved with the next one.
   */
  keep<T>(change: () => T, mayWait = false): T {
    const tables = this.#state.tables().map(([, table]) => table)
    try {
      const result = change()
      if (this.#state.isChanged) {
        removeUnshownObjects(this.#state)
        this.#save(this.#state, mayWait)
      }
      for (const table of tables) table.accept()
      return result
    } catch (error) {
      for (const table of tables) table.undo()
      throw error
    }
  }

  /** Begins anew with another state. */
  replace(state: State): void {
    this.#save(state, false, () => this.#records.clearSync())
    for (const [, table] of state.tables()) table.accept()
    this.#state = state
    this.#removeStrayFiles()
  }

  /** Where the bytes of a stored object lie. Keys come from outside and never name a path. */
  fileOf(key: string): string {
    return join(this.#files, hashOf(key))
  }

  async close(): Promise<void> {
    this.#save(this.#state, true)
    await this.#removal
    await this.#records.close()
  }

  #load(webOrigin: string): void {
    const { objects } = this.#state
    const follow = followPort(webOrigin, (key) => objects.has(key))
    for (const [name, table] of this.#state.tables())
      for (const { key, value } of this.#records.getRange({ start: [name, 0], end: [name, Infinity] }))
        table.load(renamed(JSON.parse(value, follow) as Stored), key[1])
  }

  #save(state: State, mayWait: boolean, prepare?: () => void): void {
    const changes = state
      .tables()
      .flatMap(([name, table]) => table.changes().map((change) => ({ name, ...change })))
    if (!changes.length) return
    try {
      this.#records.transactionSync(() => {
        prepare?.()
        for (const { name, position, record } of changes)
          if (record) this.#records.putSync([name, position], JSON.stringify(record))
          else this.#records.removeSync([name, position])
      })
    } catch (error) {
      if (mayWait) return
      throw error
    }
    for (const [, table] of state.tables()) table.settle()
    const gone = changes.flatMap(({ name, id }) => (name === 'objects' && !state.objects.has(id) ? id : []))
    if (gone.length) this.#removal = this.#removal.then(() => this.#removeFilesOf(new Set(gone.map(hashOf))))
  }

  /** The files of deleted objects, with the smaller pictures that were made of them. */
  async #removeFilesOf(objects: Set<string>): Promise<void> {
    for (const file of await readdir(this.#files))
      // What somebody still reads may refuse to go; then it goes at the next start.
      if (objects.has(file.split('.')[0]!)) await rm(join(this.#files, file), { force: true }).catch(() => {})
  }

  /** Files that a kill has left half written, or without their record. */
  #removeStrayFiles(): void {
    const known = new Set(this.#state.objects.values().map(({ id }) => hashOf(id)))
    for (const file of readdirSync(this.#files))
      if (!known.has(/^([\w-]+)(\.s?\d{1,4})?$/.exec(file)?.[1] ?? '')) rmSync(join(this.#files, file))
  }
}
