import type { KeyDayCategory, KeyDayCategoryCalls } from '../../../contract/key-days'
import { arrange, arrangedBy } from '../../records/arranged'
import { blankCategory } from '../../records/blanks'
import type { StoredCategory } from '../../records/records'
import { newId } from '../../records/secrets'
import { call, type Caller, type Handlers } from '../call'
import { id, list, text, wording } from '../forms'
import { refuse } from '../refusal'

/** Stands before the shared categories that an heir sees. */
export const ALL_SHARED = { id: '0', name: '全部' }

/** The id when it names a category into which the user may put a key day. */
export const ownCategory = ({ state, user }: Caller, id: string): string | undefined => {
  const category = state.categories.get(id)
  return category?.owner === user.id && !category.type ? id : undefined
}

const changeable = (caller: Caller, id: string): StoredCategory => {
  const category = caller.own(caller.state.categories, id)
  return category.type ? refuse('系统分类不能修改') : category
}

const categoryView = ({ id, name, type }: StoredCategory): KeyDayCategory => ({ id, name, type })

export const categories: Handlers<KeyDayCategoryCalls> = {
  'key_day/categories': call({}, (_, { state, owner, isHeir }) => {
    const own = arrangedBy(owner.id, state.categories)
    if (!isHeir) return { categories: own.map(categoryView) }
    const shared = own.filter(({ is_inherit }) => is_inherit).map(categoryView)
    return { categories: shared.length ? [ALL_SHARED, ...shared] : [] }
  }),

  'key_day/category/save': call({ id: text, name: wording('分类名称', 10) }, ({ id, name }, caller) => {
    const { state, user, now } = caller
    const isTaken = arrangedBy(user.id, state.categories).some(
      (other) => other.name === name && other.id !== id,
    )
    if (isTaken) refuse('分类名称已存在')
    if (id) state.categories.change(changeable(caller, id).id, { name })
    else state.categories.add({ ...blankCategory, id: newId(), owner: user.id, name, position: now })
  }),

  'key_day/category/delete': call({ id }, ({ id }, caller) => {
    const { state } = caller
    state.categories.delete(changeable(caller, id).id)
    for (const keyDay of state.keyDays.filter(({ category }) => category === id))
      state.keyDays.change(keyDay.id, { category: undefined })
  }),

  'key_day/categories/sort': call({ ids: list(id) }, ({ ids }, { state, user }) =>
    arrange(user.id, state.categories, ids),
  ),
}
