import type { Handler } from '../call'
import { assistant } from './assistant'
import { categories } from './categories'
import { device } from './device'
import { inheritance } from './inheritance'
import { keyDays } from './key-days'
import { moments } from './moments'
import { people } from './people'
import { places } from './places'
import { profile } from './profile'
import { search } from './search'
import { session } from './session'
import { storage } from './storage'
import { stories } from './stories'
import { tags } from './tags'
import { topics } from './topics'
import { vault } from './vault'
import { vaultItems } from './vault-items'

/** A family of calls is one file here. */
const families: Handler[][] = [
  session,
  device,
  profile,
  storage,
  moments,
  tags,
  stories,
  people,
  topics,
  search,
  places,
  keyDays,
  categories,
  vault,
  vaultItems,
  inheritance,
  assistant,
]

/** Every call by its path. */
export const handlers = new Map<string, Handler>(families.flat().map((handler) => [handler.path, handler]))
