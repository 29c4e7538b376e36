import { rename, rm } from 'node:fs/promises'
import { newId } from '../../records/secrets'

/**
 * Has a file written beside its place and puts it there in one step: whatever ends the writing, a kill or a full disk,
 * what stood there before stands there still.
 */
export async function writeWhole(file: string, write: (arriving: string) => Promise<unknown>): Promise<void> {
  const arriving = `${file}.${newId()}`
  try {
    await write(arriving)
    await rename(arriving, file)
  } catch (error) {
    await rm(arriving, { force: true })
    throw error
  }
}
