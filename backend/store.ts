import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { open, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { parseState, type State } from './state'

const SAVE_AFTER_MS = 400

/**
 * Keeps the state in one file. Each version is written beside the old one and takes its place in one step, so that
 * a kill loses at most the last second and never the file.
 */
export class Store {
  state: State
  readonly #file: string
  #saved = ''
  #timer?: NodeJS.Timeout
  #saving = Promise.resolve()

  constructor(folder: string, webOrigin: string, makeFirst: () => State) {
    mkdirSync(folder, { recursive: true })
    this.#file = join(folder, 'state.json')
    // Addresses of stored objects follow the port on which the services now listen.
    this.state = existsSync(this.#file)
      ? parseState(readFileSync(this.#file, 'utf8').replace(/http:\/\/127\.0\.0\.1:\d+/g, webOrigin))
      : makeFirst()
    this.changed()
  }

  /** To be told after everything that may have changed the state. */
  changed(): void {
    this.#timer ??= setTimeout(() => void this.save(), SAVE_AFTER_MS)
  }

  save(): Promise<void> {
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#saving = this.#saving
      .then(() => this.#write())
      .catch((error) => console.error('State not saved:', error))
    return this.#saving
  }

  async #write(): Promise<void> {
    const text = JSON.stringify(this.state)
    if (text === this.#saved) return
    const file = await open(`${this.#file}.new`, 'w', 0o600)
    try {
      await file.writeFile(text)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(`${this.#file}.new`, this.#file)
    this.#saved = text
  }
}
