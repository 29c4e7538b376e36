/** Turns an IndexedDB request into a promise. */
function resultOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

/** An event of the window: the phone has ended the process that stores the data. Older "blob:" addresses lead nowhere. */
export const STORAGE_LOSS = 'storageloss'

/** A table of values by name, in a database of its own. */
export class Table<Value> {
  private connection?: Promise<IDBDatabase>

  constructor(
    private readonly database: string,
    private readonly name: string,
  ) {}

  get(key: string): Promise<Value | undefined> {
    return this.use('readonly', (table) => resultOf(table.get(key)))
  }

  /** All entries, or those with names in the range. */
  entries(range?: IDBKeyRange): Promise<[key: string, value: Value][]> {
    return this.use('readonly', async (table) => {
      const [keys, values] = await Promise.all([
        resultOf(table.getAllKeys(range)),
        resultOf(table.getAll(range)),
      ])
      return keys.map((key, index) => [String(key), values[index] as Value])
    })
  }

  /** Makes all changes or none. When the promise resolves they survive the end of the process. */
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

  /** A phone may close the connection while the app sleeps, so a failed operation is tried once more over a new one. */
  private use<T>(mode: IDBTransactionMode, run: (table: IDBObjectStore) => Promise<T>): Promise<T> {
    let used: Promise<IDBDatabase>
    const transact = async () => {
      used = this.connection ??= this.connect()
      const transaction = (await used).transaction(this.name, mode, { durability: 'strict' })
      return run(transaction.objectStore(this.name))
    }
    return transact().catch(() => {
      // Another operation may already have opened the new one.
      if (this.connection === used) this.connection = undefined
      return transact()
    })
  }

  private connect(): Promise<IDBDatabase> {
    const open = async (databases: IDBFactory) => {
      const opening = databases.open(this.database, 1)
      opening.onupgradeneeded = () => opening.result.createObjectStore(this.name)
      return resultOf(opening)
    }
    return open(indexedDB).catch((error) => {
      // An iPhone may end the process that stores the data. After that only a new document gets a connection.
      dispatchEvent(new Event(STORAGE_LOSS))
      const frame = document.createElement('iframe')
      frame.hidden = true
      document.body.append(frame)
      return open(frame.contentWindow!.indexedDB).catch(() => {
        frame.remove()
        throw error
      })
    })
  }
}
