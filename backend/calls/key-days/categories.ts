import { KEY_DAY_CATEGORY_TYPE, type KeyDayCategory } from '../../../contract/key-days'
import { arrange, inOrder } from '../../records/arranged'
import type { StoredCategory } from '../../records/records'
import { newId } from '../../records/secrets'
import type { State } from '../../records/state'
import { pairId } from '../../records/table'
import { call, type Caller } from '../call'
import { id, list, text, wording } from '../forms'
import { refuse } from '../refusal'

/** Stands before the shared categories that an heir sees. */
export const ALL_SHARED = { id: '0', name: '全部' }

const BUILT_IN = [
  { name: '将至', type: KEY_DAY_CATEGORY_TYPE.UPCOMING },
  { name: '往昔', type: KEY_DAY_CATEGORY_TYPE.PAST },
]

/** In the owner's order, with the two that everybody has. */
export function categoriesOf({ categories }: State, owner: string): StoredCategory[] {
  BUILT_IN.forEach(({ name, type }, index) => {
    const place = index - BUILT_IN.length
    categories.mark({ id: pairId(owner, name), owner, name, type, place, is_inherit: false }, true)
  })
  return inOrder(categories.filter((category) => category.owner === owner))
}

/** The id when it names a category into which the user may put a key day. */
export const ownCategory = ({ state, user }: Caller, id: string): string | undefined =>
  categoriesOf(state, user.id).find((category) => category.id === id && !category.type)?.id

const changeable = (caller: Caller, id: string): StoredCategory => {
  const category = caller.own(caller.state.categories, id)
  return category.type ? refuse('系统分类不能修改') : category
}

const categoryView = ({ id, name, type }: StoredCategory): KeyDayCategory => ({ id, name, type })

export const categories = [
  call('key_day/categories', {}, (_, { state, owner, isHeir }) => {
    const own = categoriesOf(state, owner.id)
    if (!isHeir) return { categories: own.map(categoryView) }
    const shared = own.filter(({ is_inherit }) => is_inherit).map(categoryView)
    return { categories: shared.length ? [ALL_SHARED, ...shared] : [] }
  }),

  call('key_day/category/save', { id: text, name: wording('分类名称', 10) }, ({ id, name }, caller) => {
    const { state, user, now } = caller
    const isTaken = categoriesOf(state, user.id).some((other) => other.name === name && other.id !== id)
    if (isTaken) refuse('分类名称已存在')
    if (id) state.categories.change(changeable(caller, id).id, { name })
    else
      state.categories.add({
        id: newId(),
        owner: user.id,
        name,
        type: KEY_DAY_CATEGORY_TYPE.UNKNOWN,
        place: now,
        is_inherit: false,
      })
  }),

  call('key_day/category/delete', { id }, ({ id }, caller) => {
    const { state } = caller
    state.categories.delete(changeable(caller, id).id)
    for (const keyDay of state.keyDays.filter(({ category }) => category === id))
      state.keyDays.change(keyDay.id, { category: undefined })
  }),

  call('key_day/categories/sort', { ids: list(id) }, ({ ids }, { state, user }) =>
    arrange(state.categories, categoriesOf(state, user.id), ids),
  ),
]
