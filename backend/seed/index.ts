import { emptyState, type State } from '../state'
import { accounts } from './accounts'
import { colleges } from './colleges'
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

export interface SeedContext {
  /** Addresses of stored objects begin with it. */
  webOrigin: string
  /** Unix seconds: the seed's dates lie around it. */
  now: number
}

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

export function seed(name: SeedName, context: SeedContext): State {
  const state = emptyState()
  if (name !== 'empty') for (const fill of subjects) fill(state, context)
  if (name === 'edge') odd(state, context)
  return state
}
