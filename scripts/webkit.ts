import { defineBrowserProvider } from '@vitest/browser'
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { resolve } from 'node:path'
import type { BrowserProvider } from 'vitest/node'
import { findWebKit } from './browsers.mjs'

/** Opens windows of WebKit, each on a screen of its own: none covers another or takes its focus. */
class WebKit implements BrowserProvider {
  name = 'webkit'
  supportsParallelism = true
  #screens: ChildProcess[] = []

  async openPage(_session: string, url: string) {
    // Ends with this process, also when that is killed: Vitest doesn't call `close` then.
    const options = ['--pdeathsig', 'TERM', 'Xvfb', '-displayfd', '3', '-screen', '0', '800x1100x24']
    const screen = spawn('setpriv', options, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] })
    this.#screens.push(screen)
    const [answer] = await once(screen.stdio[3]!, 'data')
    const display = `:${answer}`.trim()
    // Left by an earlier window on a screen with this number.
    const data = resolve(`node_modules/.cache/webkit${display}`)
    rmSync(data, { recursive: true, force: true, maxRetries: 5 })
    const env = {
      DISPLAY: display,
      GDK_BACKEND: 'x11',
      // Without a graphics card its frames would come seconds late.
      WEBKIT_DISABLE_DMABUF_RENDERER: '1',
      XDG_DATA_HOME: data,
      XDG_CACHE_HOME: data,
      TZ: 'UTC',
    }
    spawn(findWebKit()!, ['--geometry=800x1100', url], { stdio: 'ignore', env: { ...process.env, ...env } })
  }

  getCommandsContext = () => ({})

  /** A window closes with its screen. */
  close = () => {
    for (const screen of this.#screens) screen.kill()
  }
}

/** Runs unit tests in WebKit, the engine of iPhones. */
export const webkit = () => defineBrowserProvider({ name: 'webkit', providerFactory: () => new WebKit() })
