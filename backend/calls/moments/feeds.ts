/** The lists in which moments stand: who sees which, and in what order. */
import { type MomentPage, PSEUDO_TAG } from '../../../contract/moments'
import type { Reaction, StoredMoment } from '../../records/records'
import type { State } from '../../records/state'
import { pairId, type Table } from '../../records/table'
import type { Caller } from '../call'
import { matches } from '../keywords'
import { page } from '../paging'
import { notFound } from '../refusal'
import { cityOf, momentView } from '../views'

type PageOf = { cursor: string; limit: number }

export const byMomentTime = ({ moment_time, created_at }: StoredMoment) => [moment_time, created_at]
const byPublishing = ({ published_at }: StoredMoment) => [published_at]

export function momentPage(
  caller: Caller,
  moments: StoredMoment[],
  request: PageOf,
  rankOf: (moment: StoredMoment) => number[] = byPublishing,
): MomentPage {
  const { rows, next_cursor } = page(moments, request, rankOf)
  // A story whose author has vanished is counted, but can't be shown.
  const whole = rows.filter(({ owner }) => caller.state.accounts.has(owner))
  return { moments: whole.map((moment) => momentView(caller, moment)), next_cursor }
}

/** An owner shares moments with his heirs by their tags, and those without a tag together. */
export const isMomentShared = (state: State, { tags, owner, is_withheld }: StoredMoment) =>
  tags.length
    ? state.tags.pick(tags).some(({ is_inherit }) => is_inherit)
    : !is_withheld && state.accounts.get(owner)!.shares_untagged

/** A moment that the caller may see: his own or a public one; as an heir only what is shared with him. */
export function visibleMoment({ state, owner, isHeir }: Caller, id: string): StoredMoment {
  const moment = state.moments.get(id)
  const isOwn = moment?.owner === owner.id
  if (!moment || !(isHeir ? isOwn && isMomentShared(state, moment) : isOwn || moment.is_public))
    throw notFound()
  return moment
}

/** All moments of the caller; an heir sees those under a shared tag. */
export function ownMoments({ state, owner, isHeir }: Caller, tag = ''): StoredMoment[] {
  const isUnder = ({ tags }: StoredMoment) =>
    !tag || tag === PSEUDO_TAG.ALL || (tag === PSEUDO_TAG.UNTAGGED ? !tags.length : tags.includes(tag))
  return state.moments.filter(
    (moment) => moment.owner === owner.id && isUnder(moment) && (!isHeir || isMomentShared(state, moment)),
  )
}

export function stories(
  state: State,
  { city = '', topic_id = '', keyword = '' }: { city?: string; topic_id?: string; keyword?: string },
): StoredMoment[] {
  return state.moments.filter(
    ({ is_public, title, content, topics, location }) =>
      is_public &&
      (!city || cityOf(location) === cityOf({ city })) &&
      (!topic_id || topics.includes(topic_id)) &&
      matches(keyword, title, content, ...state.topics.pick(topics).map(({ name }) => name)),
  )
}

/** What the people and topics that the caller follows have published. */
export function followedStories({ state, user }: Caller): StoredMoment[] {
  const isFollowed = ({ owner, topics }: StoredMoment) =>
    state.follows.has(pairId(user.id, owner)) ||
    topics.some((topic) => state.topicFollows.has(pairId(user.id, topic)))
  return stories(state, {}).filter((story) => story.owner !== user.id && isFollowed(story))
}

/** The moments that the caller has liked or collected, the last one first. */
export function markedMoments(caller: Caller, marks: Table<Reaction>, request: PageOf): MomentPage {
  const { state, user } = caller
  const times = new Map(
    marks.filter(({ owner }) => owner === user.id).map(({ moment, created_at }) => [moment, created_at]),
  )
  const seen = state.moments
    .pick([...times.keys()])
    .filter(({ is_public, owner }) => is_public || owner === user.id)
  return momentPage(caller, seen, request, ({ id }) => [times.get(id)!])
}
