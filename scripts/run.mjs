// Runs one of the project's TypeScript programs: node scripts/run.mjs scripts/bench.ts [arguments]
import { spawnSync } from 'node:child_process'
import { ensurePackages } from './packages.mjs'

ensurePackages()
const { status } = spawnSync(process.execPath, ['--import', 'tsx', ...process.argv.slice(2)], {
  stdio: 'inherit',
})
process.exit(status ?? 1)
