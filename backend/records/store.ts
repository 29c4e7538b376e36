import { existsSync, mkdirSync, readdirSync, readFileSync, rm, rmSync } from 'node:fs'
import { join } from 'node:path'
import { open, type RootDatabase } from 'lmdb'
import { readFormerState } from './former-state'
import { OBJECT_ORIGIN } from './objects'
import type { Stored } from './records'
import { hashOf } from './secrets'
import { State } from './state'

/** A record lies under its table's name and its place there. */
type Key = [table: string, place: number]

/** Everything that the services keep on the disk: their records, and the files of stored objects. */
export class Store {
  #state = new State()
  readonly #records: RootDatabase<string, Key>
  readonly #files: string

  constructor(folder: string, webOrigin: string, makeFirst: () => State) {
    this.#files = join(folder, 'objects')
    mkdirSync(this.#files, { recursive: true, mode: 0o700 })
    // `overlappingSync` would answer a change before it is on the disk.
    this.#records = open({ path: join(folder, 'records.mdb'), encoding: 'string', overlappingSync: false })

    // Addresses of stored objects follow the port on which the services now listen.
    const read = (json: string) => JSON.parse(json.replace(OBJECT_ORIGIN, webOrigin)) as Stored
    const tables = new Map(this.#state.tables())
    for (const { key, value } of this.#records.getRange()) tables.get(key[0])?.load(read(value), key[1])

    const former = join(folder, 'state.json')
    if (this.#state.setup.size) this.#removeStrayFiles()
    else if (existsSync(former)) {
      this.replace(readFormerState(readFileSync(former, 'utf8'), webOrigin))
      rmSync(former)
    } else this.replace(makeFirst())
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
    const revision = () => tables.reduce((sum, table) => sum + table.revision, 0)
    const before = revision()
    try {
      const result = change()
      if (revision() !== before) this.#save(this.#state, mayWait)
      return result
    } catch (error) {
      for (const table of tables) table.undo()
      throw error
    }
  }

  /** Begins anew with another state. */
  replace(state: State): void {
    this.#save(state, false, () => this.#records.clearSync())
    this.#state = state
    this.#removeStrayFiles()
  }

  /** Where the bytes of a stored object lie. Keys come from outside and never name a path. */
  fileOf(key: string): string {
    return join(this.#files, hashOf(key))
  }

  async close(): Promise<void> {
    this.#save(this.#state, true)
    await this.#records.close()
  }

  #save(state: State, mayWait: boolean, prepare?: () => void): void {
    const changes = state
      .tables()
      .flatMap(([name, table]) => table.changes().map((change) => ({ name, ...change })))
    if (!changes.length) return
    try {
      this.#records.transactionSync(() => {
        prepare?.()
        for (const { name, place, record } of changes)
          if (record) this.#records.putSync([name, place], JSON.stringify(record))
          else this.#records.removeSync([name, place])
      })
    } catch (error) {
      if (mayWait) return
      throw error
    }
    for (const [, table] of state.tables()) table.settle()
    const gone = changes.filter(({ name, id }) => name === 'objects' && !state.objects.has(id))
    const files = new Set(gone.map(({ id }) => hashOf(id)))
    if (files.size) this.#removeFiles((file) => files.has(file.split('.')[0]!))
  }

  /** Files that a kill has left half written, or without their record. */
  #removeStrayFiles(): void {
    const known = new Set(this.#state.objects.values().map(({ id }) => hashOf(id)))
    this.#removeFiles((file) => !known.has(/^([\w-]+)(\.\d{1,4})?$/.exec(file)?.[1] ?? ''))
  }

  #removeFiles(isGone: (file: string) => boolean): void {
    // What somebody still reads may refuse to go; then it goes at the next start.
    for (const file of readdirSync(this.#files).filter(isGone)) rm(join(this.#files, file), () => {})
  }
}
