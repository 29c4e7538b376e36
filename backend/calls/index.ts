import type { Handler } from '../call'
import { device } from './device'
import { profile } from './profile'
import { session } from './session'
import { storage } from './storage'

/** Every call by its path. A family of calls is one file here. */
export const handlers = new Map<string, Handler>(
  [...session, ...device, ...profile, ...storage].map((handler) => [handler.path, handler]),
)
