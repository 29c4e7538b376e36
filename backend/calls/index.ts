import type { Handler } from '../call'
import { device } from './device'
import { moments } from './moments'
import { places } from './places'
import { profile } from './profile'
import { session } from './session'
import { storage } from './storage'
import { tags } from './tags'

/** A family of calls is one file here. */
const families: Handler[][] = [session, device, profile, storage, moments, tags, places]

/** Every call by its path. */
export const handlers = new Map<string, Handler>(families.flat().map((handler) => [handler.path, handler]))
