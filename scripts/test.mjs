// All checks: types, lint, format, unit tests, and journeys through the built app.
import { spawn } from 'node:child_process'
import { ensureChromium, ensureWebKit } from './browsers.mjs'
import { ensurePackages } from './packages.mjs'

ensurePackages()
ensureChromium()
ensureWebKit()

/** Runs a tool. Its output is printed only if it fails. */
function runCheck(name, ...command) {
  return new Promise((resolve) => {
    const start = Date.now()
    const tool = spawn('npx', ['--no-install', ...command], { shell: process.platform === 'win32' })
    let output = ''
    tool.stdout.on('data', (text) => (output += text))
    tool.stderr.on('data', (text) => (output += text))
    tool.on('close', (code) => {
      console.log(`${code === 0 ? '✓' : '✗'} ${name} (${((Date.now() - start) / 1000).toFixed(1)} s)`)
      if (code !== 0) console.log(output)
      resolve(code === 0)
    })
  })
}

const checks = await Promise.all([
  runCheck('types of the app', 'vue-tsc'),
  runCheck('types of services, scripts and journeys', 'tsc', '-p', 'tsconfig.node.json'),
  runCheck('lint (eslint)', 'eslint', '.', '--cache', '--cache-location', 'node_modules/.cache/eslint'),
  runCheck('format', 'prettier', '--check', '--cache', '.'),
  runCheck('test build', 'vite', 'build', '--mode', 'test'),
])
if (checks.includes(false)) process.exit(1)

const tests = spawn('npx', ['--no-install', 'vitest', 'run', ...process.argv.slice(2)], {
  stdio: 'inherit',
  shell: process.platform === 'win32',
})
tests.on('close', (code) => process.exit(code ?? 1))
