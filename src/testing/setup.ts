// Loads the types of `cdp()`.
import '@/styles/base.css'
import type {} from '@vitest/browser-playwright'
import { beforeEach } from 'vitest'
import { openStorage } from '@/kit/storage'

// Test files run at the same time in one browser: each has its own databases.
const run = crypto.randomUUID()
const open = IDBFactory.prototype.open
IDBFactory.prototype.open = function (name, version) {
  return open.call(this, `${name}-${run}`, version)
}

// Real fingers and keys need Chromium's protocol. WebKit refuses them, and the test counts as skipped there.
const REFUSAL = /provider "?webkit|"webkit" provider/i
beforeEach(({ onTestFailed, skip, task }) => {
  onTestFailed(() => skip(REFUSAL.test(task.result!.errors![0]!.message)))
})

await openStorage()
