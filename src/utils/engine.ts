import { pageList } from '@/kit/pages'

/** A phone draws the App itself and a few pages in its web view. */
export function isAppOrWebPage(): boolean {
  const top = pageList().at(-1)
  return !top || top.window.engine === 'web'
}
