import { hasPage } from '@/kit/pages'
import { navigateToWithFallback, type PageUrl } from '.'

/** A tap does nothing if this version doesn't have the page yet. */
export function openPage(url: PageUrl): void {
  if (hasPage(url)) navigateToWithFallback({ url })
}
