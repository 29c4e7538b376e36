import type { Calls, Path } from '../../contract/calls'
import { assistant } from './assistant'
import type { Handlers } from './call'
import { device } from './device'
import { inheritance } from './inheritance'
import { categories } from './key-days/categories'
import { keyDays } from './key-days/key-days'
import { comments } from './moments/comments'
import { moments } from './moments/moments'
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

/** Every call by its path. A family of calls is one file here. */
export const handlers: Handlers<Calls> = {
  ...session,
  ...device,
  ...profile,
  ...storage,
  ...moments,
  ...tags,
  ...comments,
  ...people,
  ...topics,
  ...search,
  ...places,
  ...keyDays,
  ...categories,
  ...vault,
  ...vaultItems,
  ...inheritance,
  ...assistant,
}

export const isPath = (path: string): path is Path => Object.hasOwn(handlers, path)
