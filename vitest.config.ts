import { playwright } from '@vitest/browser-playwright'
import { type ConfigEnv, mergeConfig } from 'vite'
import { defineConfig } from 'vitest/config'
import type { BrowserProviderOption } from 'vitest/node'
import { findChromium, findWebKit } from './scripts/browsers.mjs'
import './scripts/wake-file-threads.ts'
import { webkit } from './scripts/webkit.ts'
import viteConfig from './vite.config.ts'

const executablePath = findChromium()
/** A busy machine may need longer than the usual second. */
const PATIENT = { timeout: 30_000 }

const unitTests = (
  environment: ConfigEnv,
  name: string,
  browser: 'chromium' | 'webkit',
  provider: BrowserProviderOption,
) =>
  mergeConfig(viteConfig({ ...environment, mode: 'test' }), {
    server: { strictPort: false },
    test: {
      name,
      expect: { poll: PATIENT },
      testTimeout: 60_000,
      include: ['src/**/*.test.ts'],
      setupFiles: ['src/testing/setup.ts'],
      browser: {
        enabled: true,
        headless: true,
        screenshotFailures: false,
        provider,
        instances: [{ browser }],
        viewport: { width: 390, height: 844 },
      },
    },
  })

/** Unit tests run in browsers, like the app. Tests of the services and journeys run in Node. */
export default defineConfig((environment) => ({
  test: {
    silent: 'passed-only',
    // Vitest reads this one here, not in the project with the browser.
    browser: { connectTimeout: 300_000 },
    projects: [
      unitTests(
        environment,
        'app',
        'chromium',
        // Not China's: a time that should be counted there shows.
        playwright({ launchOptions: { executablePath }, contextOptions: { timezoneId: 'UTC' } }),
      ),
      ...(findWebKit() ? [unitTests(environment, 'webkit', 'webkit', webkit())] : []),
      {
        test: {
          name: 'services',
          setupFiles: ['scripts/wake-file-threads.ts'],
          testTimeout: 30_000,
          include: ['backend/**/*.test.ts', 'scripts/**/*.test.ts'],
        },
      },
      {
        test: {
          name: 'journeys',
          setupFiles: ['scripts/wake-file-threads.ts'],
          // After the unit tests, a few at a time: each journey starts browsers of its own, and looks at times.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
          expect: { poll: PATIENT },
          include: ['tests/**/*.test.ts'],
          testTimeout: 240_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
}))
