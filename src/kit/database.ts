/** The answer of an IndexedDB request. */
function done<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

/** A table of named values, in a database of its own. */
export class Table<Value> {
  private connection?: Promise<IDBDatabase>

  constructor(
    private readonly database: string,
    private readonly name: string,
  ) {}

  get(key: string): Promise<Value | undefined> {
    return this.use('readonly', (table) => done(table.get(key)))
  }

  /** All, or those whose names lie in the range. */
  entries(range?: IDBKeyRange): Promise<[key: string, value: Value][]> {
    return this.use('readonly', async (table) => {
      const [keys, values] = await Promise.all([done(table.getAllKeys(range)), done(table.getAll(range))])
      return keys.map((key, index) => [String(key), values[index] as Value])
    })
  }

  /** Makes all changes or none; they would survive the end of the process when the promise ends. */
  write(change: (table: IDBObjectStore) => void): Promise<void> {
    return this.use('readwrite', (table) => {
      change(table)
      const { transaction } = table
      transaction.commit()
      return new Promise((resolve, reject) => {
        transaction.oncomplete = () => resolve()
        transaction.onabort = () => reject(transaction.error)
      })
    })
  }

  /** A phone may cut the connection while the app sleeps: what fails is tried again over a new one. */
  private use<T>(mode: IDBTransactionMode, work: (table: IDBObjectStore) => Promise<T>): Promise<T> {
    const attempt = async () => {
      this.connection ??= this.connect()
      const transaction = (await this.connection).transaction(this.name, mode, { durability: 'strict' })
      return work(transaction.objectStore(this.name))
    }
    return attempt().catch(() => {
      this.connection = undefined
      return attempt()
    })
  }

  private connect(): Promise<IDBDatabase> {
    const opening = indexedDB.open(this.database, 1)
    opening.onupgradeneeded = () => opening.result.createObjectStore(this.name)
    return done(opening)
  }
}
