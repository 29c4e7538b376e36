import { readFileSync } from 'node:fs'
import { readArticle } from '../../calls/articles'
import { faulty } from '../faults'
import type { Site } from '../site'

const read = (name: string) => readFileSync(new URL(`pages/${name}`, import.meta.url), 'utf8')

/** The documents that people read before they agree, and sample articles whose text the app can take over. */
export const pages: Site = (app, backend) => {
  app.get('/:name{(terms|privacy)\\.html}', faulty(backend, 'web'), (context) =>
    context.html(read(context.req.param('name'))),
  )
  app.get('/articles/*', faulty(backend, 'web'), (context) => {
    const article = readArticle(context.req.path.slice(1))
    return article ? context.html(article) : context.notFound()
  })
  app.get('/document.css', (context) =>
    context.body(read('document.css'), 200, { 'content-type': 'text/css' }),
  )
}
