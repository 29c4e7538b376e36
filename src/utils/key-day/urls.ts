/*
 * Builds the addresses of the key-day detail, edit and create pages. Ids lose a "kd_" or "te_"
 * prefix and flags become numbers before pageUrl gets them.
 */
import { pageUrl } from '../navigation/pages'
import { normalizeKeyDayId } from './records'

interface KeyDayContext {
  categoryId?: string
  /** "all" if the user came from the tab "全部". */
  categorySource?: string
  isPrivate?: boolean
}

/**
 * Keeps three states apart: a caller that says nothing gets undefined, while false becomes 0.
 */
const privacyOf = (isPrivate?: boolean) => (isPrivate === undefined ? undefined : isPrivate ? 1 : 0)

export const buildKeyDayDetailUrl = (
  id: string,
  { isInherit, timeDirection }: { isInherit?: boolean; timeDirection?: number } = {},
) =>
  pageUrl('pages/keyday-v3/detail/index', {
    id: normalizeKeyDayId(id),
    isInherit: isInherit ? 1 : undefined,
    timeDirection: timeDirection || undefined,
  })

/**
 * isPrivate is taken out because it needs converting; the rest of the context passes unchanged.
 */
export const buildKeyDayEditUrl = ({
  id,
  timeDirection,
  isPrivate,
  ...context
}: KeyDayContext & { id?: string; timeDirection?: number; text?: string }) =>
  pageUrl('pages/keyday-v3/edit/index', {
    id: normalizeKeyDayId(id),
    ...context,
    isPrivate: privacyOf(isPrivate),
    timeDirection: timeDirection || undefined,
  })

export const buildKeyDayCreateUrl = ({ isPrivate, ...context }: KeyDayContext) =>
  pageUrl('pages/keyday-v3/create/index', { ...context, isPrivate: privacyOf(isPrivate) })
