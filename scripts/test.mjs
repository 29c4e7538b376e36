// Everything that must hold: types, rules of the house, units, and journeys through the built app.
import { spawn } from 'node:child_process'
import { ensureChromium } from './chromium.mjs'
import { ensurePackages } from './packages.mjs'

ensurePackages()
ensureChromium()

/** Runs a tool quietly; what it said is shown when it fails. */
function quietly(name, ...command) {
  return new Promise((resolve) => {
    const start = Date.now()
    const tool = spawn('npx', ['--no-install', ...command], { shell: process.platform === 'win32' })
    let said = ''
    tool.stdout.on('data', (text) => (said += text))
    tool.stderr.on('data', (text) => (said += text))
    tool.on('close', (code) => {
      console.log(`${code === 0 ? '✓' : '✗'} ${name} (${((Date.now() - start) / 1000).toFixed(1)} s)`)
      if (code !== 0) console.log(said)
      resolve(code === 0)
    })
  })
}

const checks = await Promise.all([
  quietly('types of the app', 'vue-tsc'),
  quietly('types of services, scripts and journeys', 'tsc', '-p', 'tsconfig.node.json'),
  quietly('rules of the house', 'eslint', '.', '--cache', '--cache-location', 'node_modules/.cache/eslint'),
  quietly('format', 'prettier', '--check', '--cache', '.'),
  quietly('test build', 'vite', 'build', '--mode', 'test'),
])
if (checks.includes(false)) process.exit(1)

const tests = spawn('npx', ['--no-install', 'vitest', 'run', ...process.argv.slice(2)], {
  stdio: 'inherit',
  shell: process.platform === 'win32',
})
tests.on('close', (code) => process.exit(code ?? 1))
