import { pageList } from '@/kit/pages'

/** True if no page is open or the top page has `engine: 'web'`. */
export function isAppOrWebPage(): boolean {
  const top = pageList().at(-1)
  return !top || top.window.engine === 'web'
}
