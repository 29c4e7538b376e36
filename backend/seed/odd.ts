import { hashOf } from '../secrets'
import { newAccount } from '../sessions'
import type { State } from '../state'
import type { SeedContext } from '.'
import { SHEN_FANG, XIAOMAN, ZHOU_YAN } from './accounts'

/** Records as no service should hold them, and as some do. */
export function odd(state: State, { now }: SeedContext): void {
  const isUnderHers = ({ moment }: { moment: string }) => state.moments.get(moment)?.owner === XIAOMAN
  const comment = state.comments.find(isUnderHers)
  if (comment) comment.created_at *= 1000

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

  const nameless = state.accounts.add({
    ...newAccount('13800000009', now),
    id: 'user-nameless',
    username: '',
  })
  const handed = { heir: '', user: XIAOMAN }
  state.handOvers.add({ ...handed, id: 'handed-by-nameless', owner: nameless.id })
  state.handOvers.add({ ...handed, id: 'handed-by-nobody', owner: '' })
  state.handOvers.add({ id: hashOf('used'.repeat(16)), owner: SHEN_FANG, heir: '', user: ZHOU_YAN })
}
