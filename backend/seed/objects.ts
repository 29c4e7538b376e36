import type { State } from '../state'
import { SLOTS } from '../storage'
import type { SeedContext } from '.'

/** Puts a drawn picture among the owner's photos, or into his vault, and gives its address. */
export function putPicture(
  state: State,
  { webOrigin }: SeedContext,
  owner: string,
  drawing: string,
  slot: keyof typeof SLOTS = 'open',
): string {
  const id = `${SLOTS[slot]}/${owner}/${drawing.replace(':', '-')}.png`
  state.objects.add({ id, owner, is_vault: slot === 'vault', mime: 'image/png', size: 0, drawing })
  return `${webOrigin}/${id}`
}
