import { emptyState, type State } from '../records/state'
import { accounts } from './accounts'
import { colleges } from './colleges'
import type { SeedContext } from './context'
import { inheritance } from './inheritance'
import { keyDays } from './key-days'
import { odd } from './odd'
import { people } from './people'
import { stories } from './stories'
import { talk } from './talk'
import { topics } from './topics'
import { vault } from './vault'
import { xiaoman } from './xiaoman'

export type SeedName = 'demo' | 'empty' | 'edge'

/** Each subject fills its part of the state, in this order; what is named later may refer to what came before. */
const subjects: ((state: State, context: SeedContext) => void)[] = [
  accounts,
  colleges,
  people,
  topics,
  xiaoman,
  stories,
  talk,
  keyDays,
  vault,
  inheritance,
]

export function seed(name: SeedName, webOrigin: string, now = Math.floor(Date.now() / 1000)): State {
  const state = emptyState()
  const context = { webOrigin, now }
  if (name !== 'empty') for (const fill of subjects) fill(state, context)
  if (name === 'edge') odd(state, context)
  return state
}
