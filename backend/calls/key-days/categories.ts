import type { KeyDayCategory, KeyDayCategoryCalls } from '../../../contract/key-days'
import { arrange, arrangedBy } from '../../records/arranged'
import { blankCategory } from '../../records/blanks'
import type { StoredCategory, StoredKeyDay } from '../../records/records'
import { newId } from '../../records/secrets'
import type { State } from '../../records/state'
import { call, type Caller, type Handlers } from '../call'
import { id, list, text, wording } from '../forms'
import { refuse } from '../refusal'

/** Stands before the shared categories that an heir sees. */
export const ALL_SHARED = { id: '0', name: '全部' }
/** What lies in no category. Only heirs, and their owner when he chooses what they get, see it as one. */
export const UNCATEGORISED = { id: 'uncategorised', name: '未分类' }

/** An owner shares key days with his heirs by their category, and those without one together. */
export const isKeyDayShared = (state: State, { category, owner, is_withheld }: StoredKeyDay) =>
  category
    ? state.categories.get(category)?.is_inherit
    : !is_withheld && state.accounts.get(owner)!.shares_uncategorised

/** The id when it names a category into which the user may put a key day. */
export const ownCategory = ({ state, user }: Caller, id: string): string | undefined => {
  const category = state.categories.get(id)
  return category?.owner === user.id && !category.type ? id : undefined
}

/** Whether a key day was written for a category that has been deleted meanwhile: no heir gets it. */
export const isCategoryGone = ({ state, user }: Caller, id = ''): boolean =>
  id !== '' && state.categories.get(id)?.owner !== user.id

const changeable = (caller: Caller, id: string): StoredCategory => {
  const category = caller.own(caller.state.categories, id)
  return category.type ? refuse('系统分类不能修改') : category
}

const categoryView = ({ id, name, type }: StoredCategory): KeyDayCategory => ({ id, name, type })

export const categories: Handlers<KeyDayCategoryCalls> = {
  'key_day/categories': call({}, (_, { state, owner, isHeir }) => {
    const own = arrangedBy(owner.id, state.categories)
    if (!isHeir) return { categories: own.map(categoryView) }
    const shared = [
      ...own.filter(({ is_inherit }) => is_inherit).map(categoryView),
      ...(owner.shares_uncategorised ? [UNCATEGORISED] : []),
    ]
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
    changeable(caller, id)
    for (const keyDay of state.keyDays.filter(({ category }) => category === id))
      state.keyDays.change(keyDay.id, { category: undefined, is_withheld: !isKeyDayShared(state, keyDay) })
    state.categories.delete(id)
  }),

  'key_day/categories/sort': call({ ids: list(id) }, ({ ids }, { state, user }) =>
    arrange(user.id, state.categories, ids),
  ),
}
