import {
  type CardUser,
  type PeopleCalls,
  USER_BIZ,
  USER_RELATION_TYPE,
  type UserBiz,
  type UserRelationType,
} from '../../contract/people'
import type { RelationFlags } from '../../contract/profile'
import type { Account } from '../records/records'
import type { State } from '../records/state'
import { pairId } from '../records/table'
import { call, type Caller, type Handlers } from './call'
import { flag, type Form, id, maybe, number, oneOf, paged, text } from './forms'
import { matches } from './keywords'
import { page } from './paging'
import { notFound, refuse } from './refusal'
import { author, cityOf, ipLocation, relation, smallUser } from './views'

export const cardUser = (account: Account): CardUser => {
  const { location, schools, occupation, current_company, hobbies } = account
  return {
    ...author(account),
    profile: {
      location: { city: location.city },
      schools: schools.map(({ name }) => ({ name })),
      occupation,
      current_company,
      hobbies,
    },
    ip_location: ipLocation(account),
  }
}

/** Everything that a card shows of a person can be searched for: a tap on one of its marks does so. */
export function othersMatching({ state, user }: Caller, keyword: string): Account[] {
  return state.accounts.filter((other) => {
    const { username, desc, location, schools, occupation, current_company, hobbies } = other
    const company = [current_company.name, current_company.title].filter(Boolean).join(' · ')
    const marks = [ipLocation(other), location.city, occupation, company, ...hobbies]
    return (
      other !== user && matches(keyword, username, desc, ...marks, ...schools.map(({ name }) => name ?? ''))
    )
  })
}

/** Why the other is shown among the user's schoolmates or neighbours; empty when he is neither. */
function tieBetween(user: Account, other: Account, biz?: UserBiz): string {
  const school = user.schools.find(({ name }) => other.schools.some((one) => one.name === name))?.name
  const city = cityOf(user.current_location)
  if (biz === USER_BIZ.ALUMNI && school) return `同在${school}读过书`
  if (biz === USER_BIZ.SAME_CITY && city && city === cityOf(other.current_location)) return `也在${city}`
  return ''
}

export const isRelated = (type: UserRelationType, { is_follow, is_fan, is_mutual }: RelationFlags) => {
  const { FOLLOWING, FANS, MUTUAL } = USER_RELATION_TYPE
  const tests: { [Type in UserRelationType]?: boolean } = {
    [FOLLOWING]: is_follow,
    [FANS]: is_fan,
    [MUTUAL]: is_mutual,
  }
  return tests[type] ?? Boolean(is_follow || is_fan)
}

/** Those who tell the most come first. */
export const byStories =
  ({ moments }: State) =>
  ({ id }: Account) => [moments.naming(id).filter(({ is_public }) => is_public).length]

export const people: Handlers<PeopleCalls> = {
  'user/follow': call({ follow_user_id: id, is_follow: flag }, ({ follow_user_id, is_follow }, caller) => {
    const { state, user, instant } = caller
    if (!state.accounts.has(follow_user_id)) throw notFound()
    if (follow_user_id === user.id) refuse('不能关注自己')
    const follow = { id: pairId(user.id, follow_user_id), owner: user.id, followed: follow_user_id }
    state.follows.mark({ ...follow, created_at: instant }, is_follow)
  }),

  'user/relations': call(
    { ...paged, type: number as Form<UserRelationType>, keyword: text },
    ({ type, keyword, ...request }, caller) => {
      const { state, user, instant } = caller
      const isFans = type === USER_RELATION_TYPE.FANS
      if (isFans && !request.cursor) caller.see({ fans: instant })
      const since = ({ id }: Account) =>
        state.follows.get(isFans ? pairId(id, user.id) : pairId(user.id, id))?.created_at ?? 0
      const related = state.accounts.filter(
        (other) => isRelated(type, relation(state, user, other)) && matches(keyword, other.username),
      )
      const { rows, next_cursor } = page(related, request, (other) => [since(other)])
      return {
        relations: rows.map((other) => ({
          user: { ...smallUser(other), desc: other.desc },
          ...relation(state, user, other),
        })),
        next_cursor,
      }
    },
  ),

  users: call(
    { ...paged, keyword: text, biz: maybe(oneOf(USER_BIZ)) },
    ({ keyword, biz, ...request }, caller) => {
      const { state, user } = caller
      const isFor = (other: Account) =>
        biz === USER_BIZ.ALUMNI || biz === USER_BIZ.SAME_CITY
          ? tieBetween(user, other, biz)
          : // Who looks for somebody finds him; others are shown people whom they don't follow yet.
            keyword.trim() || !state.follows.has(pairId(user.id, other.id))
      const found = othersMatching(caller, keyword).filter(isFor)
      const { rows, next_cursor } = page(found, request, byStories(state))
      return {
        users: rows.map((other) => ({
          user: cardUser(other),
          text: tieBetween(user, other, biz),
          location: { city: other.location.city },
          schools: other.schools.map(({ name }) => ({ name })),
          ...relation(state, user, other),
        })),
        next_cursor,
      }
    },
  ),
}
