import { existsSync, readFileSync } from 'node:fs'
import type { Backend } from '../records/backend'

const PATH = /^articles\/[a-z-]+\.html$/

/** One of the sample articles as a page; `undefined` for other paths. */
export function readArticle(path: string): string | undefined {
  const file = new URL(path, import.meta.url)
  return PATH.test(path) && existsSync(file) ? readFileSync(file, 'utf8') : undefined
}

/** What one of the sample articles says, as markup; every other address gives nothing, and is never fetched. */
export function articleAt({ webOrigin }: Backend, url: string): string {
  const article = url.startsWith(`${webOrigin}/`) ? readArticle(url.slice(webOrigin.length + 1)) : undefined
  return /<article>(.*)<\/article>/s.exec(article ?? '')?.[1]?.replace(/\s*\n\s*/g, '') ?? ''
}
