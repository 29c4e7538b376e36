import { type MomentTag, PSEUDO_TAG, type TagCalls } from '../../../contract/moments'
import { arrange, arrangedBy } from '../../records/arranged'
import { blankTag } from '../../records/blanks'
import { newId } from '../../records/secrets'
import { call, type Caller, type Handlers } from '../call'
import { flag, id, list, text, wording } from '../forms'
import { tagView } from '../views'
import { isMomentShared } from './feeds'

const ALL = { id: PSEUDO_TAG.ALL, name: '全部' }
export const UNTAGGED = { id: PSEUDO_TAG.UNTAGGED, name: '无标签' }

/** The tags as they stand above the moments. An heir sees the shared ones only. */
export function tagBar({ state, owner, isHeir }: Caller, withUntagged = false): MomentTag[] {
  const own = arrangedBy(owner.id, state.tags).filter(({ is_inherit }) => !isHeir || is_inherit)
  const untagged = (isHeir ? owner.shares_untagged : withUntagged) ? [UNTAGGED] : []
  return [...(isHeir ? [] : [ALL]), ...own.map(tagView), ...untagged]
}

export const tags: Handlers<TagCalls> = {
  'moment/tags': call({ include_untag: flag }, ({ include_untag }, caller) => ({
    tags: tagBar(caller, include_untag),
  })),

  'moment/tag/save': call({ id: text, name: wording('标签', 10) }, ({ id, name }, caller) => {
    const { state, user, now } = caller
    if (id) state.tags.change(caller.own(state.tags, id).id, { name })
    else state.tags.add({ ...blankTag, id: newId(), owner: user.id, name, position: now })
  }),

  'moment/tag/delete': call({ id }, ({ id }, caller) => {
    const { state } = caller
    caller.own(state.tags, id)
    for (const moment of state.moments.filter(({ tags }) => tags.includes(id)))
      state.moments.change(moment.id, {
        tags: moment.tags.filter((tag) => tag !== id),
        is_withheld: !isMomentShared(state, moment),
      })
    state.tags.delete(id)
  }),

  'moment/tags/sort': call({ tag_ids: list(id) }, ({ tag_ids }, { state, user }) =>
    arrange(user.id, state.tags, tag_ids),
  ),
}
