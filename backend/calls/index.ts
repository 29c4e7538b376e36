import { assistant } from './assistant'
import type { Handler } from './call'
import { device } from './device'
import { inheritance } from './inheritance'
import { categories } from './key-days/categories'
import { keyDays } from './key-days/key-days'
import { moments } from './moments/moments'
import { stories } from './moments/stories'
import { tags } from './moments/tags'
import { topics } from './moments/topics'
import { people } from './people'
import { places } from './places'
import { profile } from './profile'
import { search } from './search'
import { session } from './session/session'
import { storage } from './storage'
import { vaultItems } from './vault/items'
import { vault } from './vault/vault'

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
