import type { Reason } from '../../contract/envelope'
import type { AiImageStatus } from '../../contract/moments'
import type { StoredKeyDay } from './records'

/** Something that a test wants to go wrong. */
export interface Fault {
  id: string
  /** A call's path, "*" for every call, or one of `FAULTY_SERVICES`. */
  path: string
  /** How often it strikes; 0 is always. */
  times: number
  /** Milliseconds. */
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

/** Services that aren't reached by sealed calls, and can fail as well. */
export const FAULTY_SERVICES = ['socket', 'storage', 'map', 'analytics', 'package', 'web'] as const
export type FaultyService = (typeof FAULTY_SERVICES)[number]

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

/** What a test may set as the next outcome of a played service. */
export interface Outcomes {
  recognition: Partial<StoredKeyDay>
  ocr: string
  link: string
  title: string
  image: AiImageStatus
  socket: {
    pieces?: string[]
    /** "close" and "error" end the run before it is finished. */
    end?: 'finish' | 'close' | 'error'
  }
}

const LOG_LENGTH = 5000

/** What a test has set, and what it may read afterwards. Lives in memory only. */
export class Controls {
  readonly log: LogEntry[] = []
  #faults: Fault[] = []
  #held: { fault: string; release: () => void }[] = []
  #outcomes: { [Service in keyof Outcomes]?: Outcomes[Service][] } = {}

  addFault(fault: Fault): void {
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
    this.#outcomes = {}
    this.release()
  }

  addOutcome<Service extends keyof Outcomes>(service: Service, value: Outcomes[Service]): void {
    const outcomes: Outcomes[Service][] = (this.#outcomes[service] ??= [])
    outcomes.push(value)
  }

  /** Each is given once, in the order in which they were set. */
  nextOutcome<Service extends keyof Outcomes>(service: Service): Outcomes[Service] | undefined {
    return this.#outcomes[service]?.shift()
  }

  note(entry: LogEntry): void {
    this.log.push(entry)
    if (this.log.length > LOG_LENGTH) this.log.shift()
  }
}
