import type { Hono } from 'hono'
import type { Backend } from '../records/backend'
import type { Env } from './faults'

/** A service that is reached by plain HTTP: it adds its routes to the web host. */
export type Site = (app: Hono<Env>, backend: Backend) => void
