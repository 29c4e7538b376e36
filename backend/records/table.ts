import type { Stored } from './records'

/** The id of a record that ties two others, such as a like or a follow: there can be only one. */
export const pairId = (one: string, other: string) => `${one}>${other}`

function frozen<T>(value: T): T {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value
  Object.values(value).forEach(frozen)
  return Object.freeze(value)
}

/** A record that has come, changed or gone; without `record` nothing stands at the place any more. */
export interface Change {
  id: string
  place: number
  record?: Stored
}

/**
 * A collection of records by id, in the order in which they came. No record ever changes: `change` puts another one in
 * its place. So the table knows what is new since it was last saved, and can take it back.
 */
export class Table<R extends Stored> {
  #records = new Map<string, Readonly<R>>()
  readonly #places = new Map<string, number>()
  #lastPlace = 0
  /** How often something has changed. */
  revision = 0
  /** What stood under each id that has changed since the last save. */
  readonly #saved = new Map<string, { place: number; record: Readonly<R> } | undefined>()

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
  pick(ids: string[]): Readonly<R>[] {
    return ids.flatMap((id) => this.get(id) ?? [])
  }

  filter(test: (record: Readonly<R>) => unknown): Readonly<R>[] {
    return this.values().filter(test)
  }

  find(test: (record: Readonly<R>) => unknown): Readonly<R> | undefined {
    for (const record of this.#records.values()) if (test(record)) return record
    return undefined
  }

  /** One with a known id takes the place of the old. */
  add(record: R): Readonly<R> {
    this.#note(record.id)
    return this.#put(record, this.#places.get(record.id) ?? this.#lastPlace + 1)
  }

  change(id: string, changes: Partial<R>): Readonly<R> {
    return this.add({ ...this.get(id)!, ...changes })
  }

  delete(id: string): void {
    if (!this.has(id)) return
    this.#note(id)
    this.#records.delete(id)
    this.#places.delete(id)
  }

  /** Sets or takes back a mark such as a like; one that is there keeps its time. */
  mark(record: R, isOn: boolean): void {
    if (!isOn) this.delete(record.id)
    else if (!this.has(record.id)) this.add(record)
  }

  /** Takes in a record from the disk. */
  load(record: R, place: number): void {
    this.#put({ ...this.blank, ...record }, place)
  }

  /** What the disk doesn't know yet. */
  changes(): Change[] {
    return [...this.#saved].flatMap(([id, saved]) => {
      const record = this.get(id)
      const place = this.#places.get(id)
      const gone = saved && saved.place !== place ? [{ id, place: saved.place }] : []
      return record ? [...gone, { id, place: place!, record }] : gone
    })
  }

  /** The disk knows everything. */
  settle(): void {
    this.#saved.clear()
  }

  /** Goes back to what the disk knows. */
  undo(): void {
    if (!this.#saved.size) return
    for (const [id, saved] of this.#saved) {
      this.#records.delete(id)
      this.#places.delete(id)
      if (saved) this.#put(saved.record, saved.place)
    }
    const placeOf = ([id]: [string, unknown]) => this.#places.get(id)!
    this.#records = new Map([...this.#records].sort((one, other) => placeOf(one) - placeOf(other)))
    this.settle()
  }

  #put(record: R, place: number): Readonly<R> {
    this.#records.set(record.id, frozen(record))
    this.#places.set(record.id, place)
    this.#lastPlace = Math.max(this.#lastPlace, place)
    return record
  }

  #note(id: string): void {
    this.revision++
    if (this.#saved.has(id)) return
    const record = this.get(id)
    this.#saved.set(id, record && { record, place: this.#places.get(id)! })
  }
}
