import { readFileSync } from 'node:fs'
import { faulty } from '../faults'
import type { Site } from '../web'

const read = (name: string) => readFileSync(new URL(`pages/${name}`, import.meta.url), 'utf8')

/** The documents that people read before they agree. */
export const pages: Site = (app, backend) => {
  for (const name of ['terms.html', 'privacy.html'])
    app.get(`/${name}`, faulty(backend, 'web'), (context) => context.html(read(name)))
  app.get('/document.css', (context) =>
    context.body(read('document.css'), 200, { 'content-type': 'text/css' }),
  )
}
