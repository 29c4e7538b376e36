import type { Handler } from '../call'
import { device } from './device'
import { session } from './session'

/** Every call by its path. A family of calls is one file here. */
export const handlers = new Map<string, Handler>(
  [...session, ...device].map((handler) => [handler.path, handler]),
)
