import { existsSync, readFileSync } from 'node:fs'
import type { Backend } from '../backend'
import { faulty } from '../faults'
import type { Site } from '../web'

const fileOf = (path: string) => new URL(`pages/${path}`, import.meta.url)
const read = (path: string) => readFileSync(fileOf(path), 'utf8')

const ARTICLE = /^articles\/[a-z-]+\.html$/

/** What one of the sample articles says, as markup; every other address gives nothing, and is never fetched. */
export function articleAt({ webOrigin }: Backend, url: string): string {
  const path = url.startsWith(`${webOrigin}/`) ? url.slice(webOrigin.length + 1) : ''
  if (!ARTICLE.test(path) || !existsSync(fileOf(path))) return ''
  return /<article>(.*)<\/article>/s.exec(read(path))![1]!.replace(/\s*\n\s*/g, '')
}

/** The documents that people read before they agree, and sample articles whose text the app can take over. */
export const pages: Site = (app, backend) => {
  app.get('/:path{(terms|privacy|articles/[a-z-]+)\\.html}', faulty(backend, 'web'), (context) => {
    const { path } = context.req.param()
    return existsSync(fileOf(path)) ? context.html(read(path)) : context.notFound()
  })
  app.get('/document.css', (context) =>
    context.body(read('document.css'), 200, { 'content-type': 'text/css' }),
  )
}
