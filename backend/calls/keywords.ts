import type { SearchKeywordBiz } from '../../contract/search'
import { newId } from '../records/secrets'
import type { Caller } from './call'

/** Whether one of the texts holds the keyword, in whatever case; an empty keyword is in every text. */
export function matches(keyword: string, ...texts: (string | undefined)[]): boolean {
  const wanted = keyword.trim().toLowerCase()
  return !wanted || texts.some((text) => text?.toLowerCase().includes(wanted))
}

/** Puts the keyword first in the user's history, where each stands once. */
export function rememberKeyword({ state, user }: Caller, biz: SearchKeywordBiz, keyword: string): void {
  const wanted = keyword.trim()
  if (!wanted) return
  const known = state.searches.find(
    (one) => one.owner === user.id && one.biz === biz && one.keyword === wanted,
  )
  if (known) state.searches.delete(known.id)
  state.searches.add(known ?? { id: newId(), owner: user.id, biz, keyword: wanted })
}
