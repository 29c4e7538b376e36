import type { Reason } from '../../contract/envelope'

/** Something that a test wants to go wrong. */
export interface Fault {
  id: string
  /** A call's path, "*" for every call, or "socket", "storage", "map", "analytics", "package", "web". */
  path: string
  /** How often it strikes; 0 is always. */
  times: number
  delay?: number
  status?: number
  code?: number
  message?: string
  reason?: Reason
  /** The answer comes without `data`. */
  data?: null
  /** The connection ends before or after the call is carried out. */
  cut?: 'before' | 'after'
  /** The answer waits until it is released. */
  hold?: boolean
  /** The answer comes unsealed. */
  plain?: boolean
}

export interface LogEntry {
  at: number
  path: string
  headers: Record<string, string>
  /** Opened, as text. */
  body: string
  ephem_pub?: string
  salt?: string
  nonce?: string
  /** The answer's code, once it is there. */
  code?: number
}

const LOG_LENGTH = 5000

/** What a test has ordered, and what it may read afterwards. Lives in memory only. */
export class Orders {
  readonly log: LogEntry[] = []
  #faults: Fault[] = []
  #held: { fault: string; release: () => void }[] = []
  #outcomes = new Map<string, unknown[]>()

  order(fault: Fault): void {
    this.#faults.push(fault)
  }

  /** The fault that strikes this call, if any. */
  faultFor(path: string, isCall = false): Fault | undefined {
    const fault = this.#faults.find((one) => one.path === path || (isCall && one.path === '*'))
    if (fault?.times === 1) this.#faults.splice(this.#faults.indexOf(fault), 1)
    else if (fault?.times) fault.times--
    return fault
  }

  hold(fault: string): Promise<void> {
    return new Promise((release) => this.#held.push({ fault, release }))
  }

  release(fault?: string): void {
    const released = this.#held.filter((one) => !fault || one.fault === fault)
    this.#held = this.#held.filter((one) => !released.includes(one))
    for (const { release } of released) release()
  }

  clear(): void {
    this.#faults = []
    this.#outcomes.clear()
    this.release()
  }

  orderOutcome(what: string, value: unknown): void {
    this.#outcomes.set(what, [...(this.#outcomes.get(what) ?? []), value])
  }

  /** The ordered outcome of a played service, once. */
  nextOutcome<T>(what: string): T | undefined {
    return this.#outcomes.get(what)?.shift() as T | undefined
  }

  note(entry: LogEntry): void {
    this.log.push(entry)
    if (this.log.length > LOG_LENGTH) this.log.shift()
  }
}
