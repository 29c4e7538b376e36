import { Hono } from 'hono'
import { cors } from 'hono/cors'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import type { Backend } from './backend'
import type { Env } from './faults'
import { failure } from './refusal'
import { analytics } from './sites/analytics'
import { map } from './sites/map'
import { packages } from './sites/packages'
import { pages } from './sites/pages'
import { storage } from './sites/storage'
import { vaultTemplates } from './sites/vault-templates'

/** A service that is reached by plain HTTP: it adds its routes to the web host. */
export type Site = (app: Hono<Env>, backend: Backend) => void

const sites: Site[] = [storage, pages, map, packages, analytics, vaultTemplates]

export function web(backend: Backend): Hono<Env> {
  const app = new Hono<Env>()
  app.use(cors({ origin: '*', exposeHeaders: ['etag'] }))
  for (const site of sites) site(app, backend)
  app.onError((error, context) => {
    const { code, message = '' } = failure(error)
    return context.text(message, code as ContentfulStatusCode)
  })
  return app
}
