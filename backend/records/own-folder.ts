import { existsSync, readdirSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { ensureUnused, openRecords, UnusableData } from './store'

const USUAL_PORT = '5180'

const changedAt = (folder: string) =>
  Math.max(...readdirSync(folder).map((file) => statSync(join(folder, file)).mtimeMs))

/** Earlier versions had a folder for each port. That of the usual port goes on, else the one changed last. */
function formerFolder(parent: string): string | undefined {
  const ports = existsSync(parent) ? readdirSync(parent).filter((name) => /^\d+$/.test(name)) : []
  if (ports.includes(USUAL_PORT)) return join(parent, USUAL_PORT)
  const folders = ports.map((port) => join(parent, port))
  return folders.sort((one, other) => changedAt(other) - changedAt(one))[0]
}

/** Moves a folder in one step, unless services still run on it. */
async function move(folder: string, to: string): Promise<void> {
  try {
    const records = openRecords(folder)
    try {
      ensureUnused(records)
    } finally {
      await records.close()
    }
    renameSync(folder, to)
  } catch (error) {
    throw new UnusableData(folder, error)
  }
}

/** The one folder of the services, whatever their port. */
export async function ownFolder(parent = '.data'): Promise<string> {
  const own = join(parent, 'services')
  const former = existsSync(own) ? undefined : formerFolder(parent)
  if (former) await move(former, own)
  return own
}
