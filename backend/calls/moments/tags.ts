import { type MomentTag, PSEUDO_TAG } from '../../../contract/moments'
import { arrange, inOrder } from '../../records/arranged'
import { newId } from '../../records/secrets'
import { call, type Caller } from '../call'
import { flag, id, list, text, wording } from '../forms'
import { tagView } from '../views'

const ALL = { id: PSEUDO_TAG.ALL, name: '全部' }
const UNTAGGED = { id: PSEUDO_TAG.UNTAGGED, name: '无标签' }

/** The tags as they stand above the moments. An heir sees the shared ones only. */
export function tagBar({ state, owner, isHeir }: Caller, withUntagged = false): MomentTag[] {
  const own = inOrder(state.tags.filter((tag) => tag.owner === owner.id && (!isHeir || tag.is_inherit)))
  return isHeir ? own.map(tagView) : [ALL, ...own.map(tagView), ...(withUntagged ? [UNTAGGED] : [])]
}

export const tags = [
  call('moment/tags', { include_untag: flag }, ({ include_untag }, caller) => ({
    tags: tagBar(caller, include_untag),
  })),

  call('moment/tag/save', { id: text, name: wording('标签', 10) }, ({ id, name }, caller) => {
    const { state, user, now } = caller
    if (id) state.tags.change(caller.own(state.tags, id).id, { name })
    else state.tags.add({ id: newId(), owner: user.id, name, place: now, is_inherit: false })
  }),

  call('moment/tag/delete', { id }, ({ id }, caller) => {
    const { state } = caller
    state.tags.delete(caller.own(state.tags, id).id)
    for (const { id: moment, tags } of state.moments.filter(({ tags }) => tags.includes(id)))
      state.moments.change(moment, { tags: tags.filter((tag) => tag !== id) })
  }),

  call('moment/tags/sort', { tag_ids: list(id) }, ({ tag_ids }, { state, user }) => {
    arrange(
      state.tags,
      state.tags.filter(({ owner }) => owner === user.id),
      tag_ids,
    )
  }),
]
