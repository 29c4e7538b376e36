import { SEARCH_KEYWORD_BIZ } from '../../../contract/search'
import { TOPIC_BIZ, TOPIC_ORDER_BY, type TopicCalls } from '../../../contract/topics'
import type { StoredTopic } from '../../records/records'
import type { State } from '../../records/state'
import { pairId } from '../../records/table'
import { call, type Handlers } from '../call'
import { flag, id, maybe, oneOf, paged, text } from '../forms'
import { matches, rememberKeyword } from '../keywords'
import { page } from '../paging'
import { notFound } from '../refusal'
import { topicView } from '../views'

/** The search asks for pages of ten, the lists of topics for twenty: only a search is remembered. */
const SEARCH_LIMIT = 10

export const topicsMatching = ({ topics }: State, keyword: string): StoredTopic[] =>
  topics.filter(({ name, desc }) => matches(keyword, name, desc))

export const byHeat = ({ hot_value }: StoredTopic) => [hot_value]

export const topics: Handlers<TopicCalls> = {
  topics: call(
    { ...paged, biz: maybe(oneOf(TOPIC_BIZ)), keyword: text, order_by: maybe(oneOf(TOPIC_ORDER_BY)) },
    ({ biz, keyword, order_by, ...request }, caller) => {
      const { state, user } = caller
      if (request.limit === SEARCH_LIMIT) rememberKeyword(caller, SEARCH_KEYWORD_BIZ.COMMUNITY, keyword)
      const isListed = ({ id }: StoredTopic) => {
        const isFollowed = state.topicFollows.has(pairId(user.id, id))
        if (biz === TOPIC_BIZ.FOLLOW) return isFollowed
        return biz !== TOPIC_BIZ.RECOMMEND || !isFollowed
      }
      const rankOf =
        order_by === TOPIC_ORDER_BY.CREATED_AT ? ({ created_at }: StoredTopic) => [created_at] : byHeat
      const { rows, next_cursor } = page(topicsMatching(state, keyword).filter(isListed), request, rankOf)
      return { topics: rows.map((topic) => topicView(caller, topic)), next_cursor }
    },
  ),

  'topic/follow': call({ id, is_follow: flag }, ({ id, is_follow }, { state, user, instant }) => {
    if (!state.topics.has(id)) throw notFound()
    state.topicFollows.mark(
      { id: pairId(user.id, id), owner: user.id, topic: id, seen_at: instant },
      is_follow,
    )
  }),
}
