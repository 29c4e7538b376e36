// Tells the types of what `cdp()` can be sent.
import '@/styles/base.css'
import type {} from '@vitest/browser-playwright'
import { openStorage } from '@/kit/storage'

// Test files run side by side in one browser: each has databases of its own.
const run = crypto.randomUUID()
const open = IDBFactory.prototype.open
IDBFactory.prototype.open = function (name, version) {
  return open.call(this, `${name}-${run}`, version)
}

await openStorage()
