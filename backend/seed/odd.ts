import { addAccount } from '../records/accounts'
import { hashOf } from '../records/secrets'
import type { State } from '../records/state'
import { SHEN_FANG, XIAOMAN, ZHOU_YAN } from './accounts'
import type { SeedContext } from './context'
import { addMoment } from './moments'

/** One of those who tell stories. */
const SU_WAN = 'user-su-wan'

/** Records as no service should hold them, and as some do. */
export function odd(state: State, context: SeedContext): void {
  const { now } = context
  // A time in milliseconds.
  const { id, created_at } = state.comments.find(({ moment }) => state.moments.get(moment)?.owner === SU_WAN)!
  state.comments.change(id, { created_at: created_at * 1000 })
  // The first page of the community holds nine stories, and yet has a cursor.
  addMoment(state, context, 'user-vanished', 'moment-of-nobody', { at: '1h', title: '再见', isPublic: true })

  for (const [index, username] of ['老周', '小芳'].entries()) {
    const phone = `1360000000${index}`
    state.heirs.add({
      id: `heir-too-many-${index}`,
      owner: SHEN_FANG,
      username,
      phone,
      email: '',
      avatar: '',
    })
  }

  const nameless = addAccount(state, '13800000009', now, { id: 'user-nameless', username: '' })
  const handed = { heir: '', user: XIAOMAN }
  state.handOvers.add({ ...handed, id: 'handed-by-nameless', owner: nameless.id })
  state.handOvers.add({ ...handed, id: 'handed-by-nobody', owner: '' })
  state.handOvers.add({ id: hashOf('used'.repeat(16)), owner: SHEN_FANG, heir: '', user: ZHOU_YAN })
}
