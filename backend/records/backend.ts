import type { SealedRequest } from '../../contract/envelope'
import { Controls, type LogEntry } from './controls'
import type { State } from './state'
import { Store } from './store'

/** The running services: their memory, their clock, and what tests have set. */
export class Backend {
  readonly controls = new Controls()
  /** Where the calls go. */
  readonly apiOrigin: string
  /** Where stored objects and web pages lie: another origin, as with real services. */
  readonly webOrigin: string
  readonly store: Store

  constructor(
    port: number,
    dataFolder: string,
    readonly hasControls: boolean,
    makeFirst: (webOrigin: string) => State,
  ) {
    this.apiOrigin = `http://localhost:${port}`
    this.webOrigin = `http://127.0.0.1:${port}`
    this.store = new Store(dataFolder, this.webOrigin, () => makeFirst(this.webOrigin))
  }

  get state(): State {
    return this.store.state
  }

  /** Milliseconds. */
  now(): number {
    return Date.now() + this.state.settings.clock_offset
  }

  /** Remembers a call for tests to read; without controls nothing is kept. */
  note(path: string, headers: Headers, body: string, envelope?: SealedRequest): LogEntry {
    const { ephem_pub, salt, nonce } = envelope ?? {}
    const entry = {
      at: this.now(),
      path,
      headers: Object.fromEntries(headers),
      body,
      ephem_pub,
      salt,
      nonce,
    }
    if (this.hasControls) this.controls.note(entry)
    return entry
  }
}
