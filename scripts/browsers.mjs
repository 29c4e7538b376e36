import { spawnSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { createRequire } from 'node:module'
import { delimiter, join } from 'node:path'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'chrome']

function isRunnable(file) {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

const programsOnPath = (names) =>
  (process.env.PATH ?? '').split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)))

/** The Chromium for tests: the setting CHROMIUM, otherwise the first on PATH, otherwise Playwright's. */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  // Loaded only now: `npm test` installs the packages first.
  const { chromium } = createRequire(import.meta.url)('playwright-core')
  return [...programsOnPath(NAMES), chromium.executablePath()].find(isRunnable)
}

/** WebKit's own small browser, as Linux has it. It needs a screen, which Xvfb plays. */
export function findWebKit() {
  const folders = ['lib/x86_64-linux-gnu', 'lib/aarch64-linux-gnu', 'lib', 'libexec']
  const program = folders.map((folder) => `/usr/${folder}/webkit2gtk-4.1/MiniBrowser`).find(isRunnable)
  return programsOnPath(['Xvfb']).some(isRunnable) ? program : undefined
}

const succeeds = (program, ...options) => spawnSync(program, options, { stdio: 'inherit' }).status === 0

/** Installs Debian's packages, if this user is allowed to. */
function installPackages(...names) {
  if (process.getuid?.() !== 0) return
  console.log(`Installing ${names.join(' and ')} for the tests …`)
  if (succeeds('apt-get', 'update', '-qq')) succeeds('apt-get', 'install', '-y', '-qq', ...names)
}

/** Installs Chromium if it is missing: Debian's package if this user is allowed to, otherwise Playwright's. */
export function ensureChromium() {
  if (findChromium()) return
  installPackages('chromium', 'fonts-noto-cjk')
  if (!findChromium())
    succeeds(process.execPath, 'node_modules/playwright-core/cli.js', 'install', '--no-shell', 'chromium')
  if (findChromium()) return
  console.error('The tests need Chromium: install it, or name its program in the setting CHROMIUM.')
  process.exit(1)
}

/** Installs WebKit if it is missing and this user is allowed to. The tests can do without. */
export function ensureWebKit() {
  if (!findWebKit()) installPackages('libwebkit2gtk-4.1-0', 'xvfb')
  if (!findWebKit())
    console.log('Without WebKit (Debian: libwebkit2gtk-4.1-0, xvfb) unit tests run only in Chromium.')
}
