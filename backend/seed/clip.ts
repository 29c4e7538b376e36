import { FRAME, SLOTS } from '../records/objects'
import type { State } from '../records/state'
import type { SeedContext } from './context'

/** The one film of the seed, as if its owner had taken it, with the frame that the storage gives for it. */
export function putClip(
  state: State,
  { webOrigin }: SeedContext,
  owner: string,
  slot: keyof typeof SLOTS = 'open',
): string {
  const id = `${SLOTS[slot]}/${owner}/kites.mp4`
  const object = { owner, is_vault: slot === 'vault', size: 0 }
  state.objects.add({ ...object, id, mime: 'video/mp4', drawing: 'clip' })
  state.objects.add({ ...object, id: id + FRAME, mime: 'image/png', drawing: 'clip' })
  return `${webOrigin}/${id}`
}
