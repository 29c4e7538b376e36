import { type MomentTag, PSEUDO_TAG, type TagCalls } from '../../../contract/moments'
import { arrange, arrangedBy } from '../../records/arranged'
import { blankTag } from '../../records/blanks'
import { newId } from '../../records/secrets'
import { call, type Caller, type Handlers } from '../call'
import { flag, id, list, text, wording } from '../forms'
import { tagView } from '../views'

const ALL = { id: PSEUDO_TAG.ALL, name: '全部' }
const UNTAGGED = { id: PSEUDO_TAG.UNTAGGED, name: '无标签' }

/** The tags as they stand above the moments. An heir sees the shared ones only. */
export function tagBar({ state, owner, isHeir }: Caller, withUntagged = false): MomentTag[] {
  const own = arrangedBy(owner.id, state.tags).filter(({ is_inherit }) => !isHeir || is_inherit)
  return isHeir ? own.map(tagView) : [ALL, ...own.map(tagView), ...(withUntagged ? [UNTAGGED] : [])]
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
    state.tags.delete(caller.own(state.tags, id).id)
    for (const { id: moment, tags } of state.moments.filter(({ tags }) => tags.includes(id)))
      state.moments.change(moment, { tags: tags.filter((tag) => tag !== id) })
  }),

  'moment/tags/sort': call({ tag_ids: list(id) }, ({ tag_ids }, { state, user }) =>
    arrange(user.id, state.tags, tag_ids),
  ),
}
