import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { parseState, type State } from './state'
import { SLOTS } from './storage'
import { writeWhole } from './whole-file'

const SAVE_AFTER_MS = 400

/** Where addresses of stored objects begin. */
const objectOrigins = new RegExp(`http://127.0.0.1:\\d+(?=/(${Object.values(SLOTS).join('|')})/)`, 'g')

/** Keeps the state in one file: a kill loses at most the last second and never the file. */
export class Store {
  state: State
  readonly #file: string
  #saved = ''
  #timer?: NodeJS.Timeout
  #saving = Promise.resolve()
  #isFailing = false

  constructor(folder: string, webOrigin: string, makeFirst: () => State) {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    this.#file = join(folder, 'state.json')
    // Addresses of stored objects follow the port on which the services now listen.
    this.state = existsSync(this.#file)
      ? parseState(readFileSync(this.#file, 'utf8').replace(objectOrigins, webOrigin))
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
    this.#saving = this.#saving.then(() => this.#write())
    return this.#saving
  }

  async #write(): Promise<void> {
    const text = JSON.stringify(this.state)
    if (text === this.#saved) return
    const write = (arriving: string) => writeFile(arriving, text, { mode: 0o600, flush: true })
    try {
      await writeWhole(this.#file, write, `${this.#file}.new`)
      this.#saved = text
      this.#isFailing = false
    } catch (error) {
      if (!this.#isFailing) console.error(`The state can't be saved: ${(error as Error).message}`)
      this.#isFailing = true
      // A full disk may have room again in a moment.
      this.changed()
    }
  }
}
