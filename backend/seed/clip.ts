import type { State } from '../state'
import { SLOTS } from '../storage'
import type { SeedContext } from '.'

/** The one film of the seed, as if its owner had taken it. */
export function putClip(state: State, { webOrigin }: SeedContext, owner: string): string {
  const id = `${SLOTS.open}/${owner}/clip.mp4`
  state.objects.add({ id, owner, is_vault: false, mime: 'video/mp4', size: 0, drawing: 'clip' })
  return `${webOrigin}/${id}`
}
