import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'

const STAMP = 'node_modules/.installed'

/** Installs packages if they are missing or differ from the lock file. */
export function ensurePackages() {
  const lockFile = readFileSync('package-lock.json', 'utf8')
  if (existsSync(STAMP) && readFileSync(STAMP, 'utf8') === lockFile) return
  console.log('Installing packages …')
  const { status } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (status !== 0) process.exit(status ?? 1)
  writeFileSync(STAMP, lockFile)
}
