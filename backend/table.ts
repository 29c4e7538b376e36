/** A collection of records by id, in the order in which they came. */
export class Table<R extends { id: string }> extends Map<string, R> {
  constructor(records: R[] = []) {
    super(records.map((record) => [record.id, record]))
  }

  add(record: R): R {
    this.set(record.id, record)
    return record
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
