/*
 * Assembles the web host. CORS is registered first so that it covers the routes of all sites,
 * which then add themselves in the order of the list. Whatever a handler throws becomes a plain
 * text answer with the code that failure finds for it.
 */
import { Hono } from 'hono'
import { cors } from 'hono/cors'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { failure } from '../calls/refusal'
import type { Backend } from '../records/backend'
import type { Env } from './faults'
import type { Site } from './site'
import { analytics } from './sites/analytics'
import { map } from './sites/map'
import { packages } from './sites/packages'
import { pages } from './sites/pages'
import { vaultTemplates } from './sites/vault-templates'
import { storage } from './storage/storage'

const sites: Site[] = [storage, pages, map, packages, analytics, vaultTemplates]

export function web(backend: Backend): Hono<Env> {
  const app = new Hono<Env>()
  // Browsers hide the etag of an upload from scripts of other origins unless it is exposed.
  app.use(cors({ origin: '*', exposeHeaders: ['etag'] }))
  for (const site of sites) site(app, backend)
  app.onError((error, context) => {
    const { code, message = '' } = failure(error)
    return context.text(message, code as ContentfulStatusCode)
  })
  return app
}
