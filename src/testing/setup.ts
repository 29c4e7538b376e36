// Loads the types of `cdp()`.
import '@/styles/base.css'
import type {} from '@vitest/browser-playwright'
import { openStorage } from '@/kit/storage'

// Test files run at the same time in one browser: each has its own databases.
const run = crypto.randomUUID()
const open = IDBFactory.prototype.open
IDBFactory.prototype.open = function (name, version) {
  return open.call(this, `${name}-${run}`, version)
}

await openStorage()
