import { keysIn } from './objects'
import type { Stored } from './records'

/** The id of a record that ties two others, such as a like or a follow: there can be only one. */
export const pairId = (one: string, other: string) => `${one}>${other}`

/** The fields by which a record hangs on another, and goes with it. */
const TIES = ['id', 'owner', 'user', 'session', 'followed', 'topic', 'moment', 'comment', 'parent', 'heir']

/** How a stored object is named in the index of a table, where ids stand too. */
export const objectName = (key: string) => `/${key}`

function namesIn(record: Stored): string[] {
  const fields = record as unknown as Record<string, string | undefined>
  return [...TIES.flatMap((tie) => fields[tie] ?? []), ...keysIn(record).map(objectName)]
}

function frozen<T>(value: T): T {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value
  Object.values(value).forEach(frozen)
  return Object.freeze(value)
}

/** A record that has come, changed or gone; without `record` nothing stands at the position any more. */
export interface Change {
  id: string
  position: number
  record?: Stored
}

/** What stood under an id before a change; nothing when the record is new. */
type Before<R> = { position: number; record: Readonly<R> } | undefined

/**
 * A collection of records by id, in the order in which they came. No record ever changes: `change` puts another one in
 * its place. So the table knows what is new since it was last saved, and can take back what a failing call has done.
 */
export class Table<R extends Stored> {
  #records = new Map<string, Readonly<R>>()
  readonly #positions = new Map<string, number>()
  #lastPosition = 0
  /** The ids of records by what they name: another record, or a stored object. */
  readonly #naming = new Map<string, Set<string>>()
  /** What the disk holds under each id that has changed since the last save. */
  readonly #saved = new Map<string, Before<R>>()
  /** What stood under each id that the running call has changed. */
  readonly #before = new Map<string, Before<R>>()

  /** Records that were saved before a field existed get it from `blank`. */
  constructor(readonly blank: Partial<R> = {}) {}

  get size(): number {
    return this.#records.size
  }

  get(id: string): Readonly<R> | undefined {
    return this.#records.get(id)
  }

  has(id: string): boolean {
    return this.#records.has(id)
  }

  values(): Readonly<R>[] {
    return [...this.#records.values()]
  }

  /** The records with these ids; unknown ones are left out. */
  pick(ids: Iterable<string>): Readonly<R>[] {
    return [...ids].flatMap((id) => this.get(id) ?? [])
  }

  filter(test: (record: Readonly<R>) => unknown): Readonly<R>[] {
    return this.values().filter(test)
  }

  find(test: (record: Readonly<R>) => unknown): Readonly<R> | undefined {
    for (const record of this.#records.values()) if (test(record)) return record
    return undefined
  }

  /** The records that hang on the one with this id, itself among them; or those that show an object (`objectName`). */
  naming(name: string): Readonly<R>[] {
    return this.pick(this.#naming.get(name) ?? [])
  }

  /** One with a known id takes the place of the old. */
  add(record: R): Readonly<R> {
    this.#note(record.id)
    return this.#put(record, this.#positions.get(record.id) ?? this.#lastPosition + 1)
  }

  change(id: string, changes: Partial<R>): Readonly<R> {
    return this.add({ ...this.get(id)!, ...changes })
  }

  delete(id: string): void {
    if (!this.has(id)) return
    this.#note(id)
    this.#remove(id)
  }

  /** Sets or takes back a mark such as a like; one that is there keeps its time. */
  mark(record: R, isOn: boolean): void {
    if (!isOn) this.delete(record.id)
    else if (!this.has(record.id)) this.add(record)
  }

  /** Takes in a record from the disk. */
  load(record: R, position: number): void {
    this.#put({ ...this.blank, ...record }, position)
  }

  /** What the disk doesn't know yet. */
  changes(): Change[] {
    return [...this.#saved].flatMap(([id, saved]) => {
      const record = this.get(id)
      const position = this.#positions.get(id)
      if (record === saved?.record && position === saved?.position) return []
      const gone = saved && saved.position !== position ? [{ id, position: saved.position }] : []
      return record ? [...gone, { id, position: position!, record }] : gone
    })
  }

  /** The disk knows everything. */
  settle(): void {
    this.#saved.clear()
  }

  /** The records that the running call has changed or deleted, as they were before. */
  replaced(): Readonly<R>[] {
    return [...this.#before.values()].flatMap((before) => before?.record ?? [])
  }

  get isChanged(): boolean {
    return this.#before.size > 0
  }

  /** Ends a call: what it has changed stays. */
  accept(): void {
    this.#before.clear()
  }

  /** Ends a call that has failed: all is as it was before it. */
  undo(): void {
    if (!this.isChanged) return
    for (const [id, before] of this.#before) {
      this.#remove(id)
      if (before) this.#put(before.record, before.position)
    }
    const positionOf = ([id]: [string, unknown]) => this.#positions.get(id)!
    this.#records = new Map([...this.#records].sort((one, other) => positionOf(one) - positionOf(other)))
    this.accept()
  }

  #put(record: R, position: number): Readonly<R> {
    this.#unname(record.id)
    for (const name of namesIn(record)) {
      const ids = this.#naming.get(name)
      if (ids) ids.add(record.id)
      else this.#naming.set(name, new Set([record.id]))
    }
    this.#records.set(record.id, frozen(record))
    this.#positions.set(record.id, position)
    this.#lastPosition = Math.max(this.#lastPosition, position)
    return record
  }

  #remove(id: string): void {
    this.#unname(id)
    this.#records.delete(id)
    this.#positions.delete(id)
  }

  #unname(id: string): void {
    const record = this.get(id)
    if (!record) return
    for (const name of namesIn(record)) {
      const ids = this.#naming.get(name)
      ids?.delete(id)
      if (!ids?.size) this.#naming.delete(name)
    }
  }

  #note(id: string): void {
    const record = this.get(id)
    const before = record && { record, position: this.#positions.get(id)! }
    for (const known of [this.#saved, this.#before]) if (!known.has(id)) known.set(id, before)
  }
}
