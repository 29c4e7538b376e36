/** The id of a record that ties two others, such as a like or a follow: there can be only one. */
export const pairId = (one: string, other: string) => `${one}>${other}`

/** A collection of records by id, in the order in which they came. */
export class Table<R extends { id: string }> extends Map<string, R> {
  constructor(records: R[] = []) {
    super(records.map((record) => [record.id, record]))
  }

  add(record: R): R {
    this.set(record.id, record)
    return record
  }

  /** Sets or takes back a mark such as a like; one that is there keeps its time. */
  mark(record: R, isOn: boolean): void {
    if (!isOn) this.delete(record.id)
    else if (!this.has(record.id)) this.add(record)
  }

  /** The records with these ids; unknown ones are left out. */
  pick(ids: string[]): R[] {
    return ids.flatMap((id) => this.get(id) ?? [])
  }

  filter(test: (record: R) => boolean): R[] {
    return [...this.values()].filter(test)
  }

  find(test: (record: R) => boolean): R | undefined {
    for (const record of this.values()) if (test(record)) return record
    return undefined
  }

  toJSON(): R[] {
    return [...this.values()]
  }
}
