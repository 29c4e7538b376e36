import { USER_RELATION_TYPE, type UserRelationType } from '../../contract/people'
import { GENDER } from '../../contract/profile'
import {
  type CommunityUser,
  EVENT_TYPE,
  type GenderName,
  SEARCH_KEYWORD_BIZ,
  type SearchCalls,
  type UserRelationName,
} from '../../contract/search'
import type { StoredMoment } from '../records/records'
import { call, type Caller, type Handlers } from './call'
import { flag, id, list, maybe, oneOf, paged, text } from './forms'
import { confirmedOf, keyDayView, visibleKeyDays } from './key-days/key-days'
import { matches, rememberKeyword } from './keywords'
import { local } from './local-time'
import { byMomentTime, momentPage, ownMoments, stories } from './moments/feeds'
import { byHeat, topicsMatching } from './moments/topics'
import { page } from './paging'
import { byStories, cardUser, isRelated, othersMatching } from './people'
import { relation, topicView } from './views'

const GENDER_NAMES = Object.keys(GENDER).map((name) => `GENDER_${name}` as GenderName)
const RELATION_NAMES = Object.keys(USER_RELATION_TYPE).map(
  (name) => `USER_RELATION_TYPE_${name}` as UserRelationName,
)

const views = (caller: Caller, moments: StoredMoment[]) =>
  momentPage(caller, moments, { cursor: '', limit: Infinity }, byMomentTime).moments

const ownMatching = (caller: Caller, keyword: string) =>
  ownMoments(caller).filter(({ title, content, location }) =>
    matches(keyword, title, content, location?.name),
  )

interface PeopleRequest {
  keyword: string
  gender?: GenderName
  relation_type?: UserRelationName
  cursor: string
  limit: number
}

function peopleFound(caller: Caller, { keyword, gender, relation_type, ...request }: PeopleRequest) {
  const { state, user } = caller
  // The first name of each list stands for everyone.
  const wantedGender = GENDER_NAMES.indexOf(gender!)
  const wantedRelation = RELATION_NAMES.indexOf(relation_type!) as UserRelationType
  const found = othersMatching(caller, keyword).filter(
    (other) =>
      (wantedGender <= 0 || other.gender === wantedGender) &&
      (wantedRelation <= 0 || isRelated(wantedRelation, relation(state, user, other))),
  )
  const { rows, next_cursor } = page(found, request, byStories(state))
  const users = rows.map((other): CommunityUser => ({
    ...cardUser(other),
    gender: GENDER_NAMES[other.gender],
    ...relation(state, user, other),
  }))
  return { users, next_cursor }
}

export const search: Handlers<SearchCalls> = {
  'search/site/keyword': call({ keyword: text }, ({ keyword }, caller) => {
    rememberKeyword(caller, SEARCH_KEYWORD_BIZ.SITE, keyword)
    const keyDays = visibleKeyDays(caller)
      .flatMap(confirmedOf)
      .filter(
        ({ is_private, title, content, location }) =>
          !is_private && matches(keyword, title, content, location),
      )
    return {
      private_moments: views(caller, ownMatching(caller, keyword)),
      key_days: keyDays.map((keyDay) => keyDayView(caller, keyDay)),
    }
  }),

  'search/site/moments': call(
    {
      date: text,
      tag_id: text,
      has_image: flag,
      has_video: flag,
      is_public: maybe(flag),
      keyword: text,
    },
    ({ date, tag_id, has_image, has_video, is_public, keyword }, caller) => {
      const isUnderTag = new Set(ownMoments(caller, tag_id))
      const found = ownMatching(caller, keyword).filter(
        (moment) =>
          isUnderTag.has(moment) &&
          (!date || local(moment.moment_time).format('YYYY-MM') === date) &&
          (!has_image || moment.media.image_urls?.length) &&
          (!has_video || moment.media.videos?.length) &&
          (is_public === undefined || moment.is_public === is_public),
      )
      return { moments: views(caller, found) }
    },
  ),

  'search/story/keyword': call({ keyword: text }, ({ keyword }, caller) => ({
    private_moments: views(caller, ownMatching(caller, keyword)),
    community_moments: views(caller, stories(caller.state, { keyword })),
  })),

  'search/keywords': call({ biz: oneOf(SEARCH_KEYWORD_BIZ) }, ({ biz }, { state, user }) => ({
    histories: state.searches
      .filter((one) => one.owner === user.id && one.biz === biz)
      .reverse()
      .map(({ id, keyword }) => ({ id, keyword })),
  })),

  'search/keywords/delete': call({ ids: list(id) }, ({ ids }, caller) => {
    const { searches } = caller.state
    for (const { id } of ids.map((id) => caller.own(searches, id))) searches.delete(id)
  }),

  'search/keywords/clear': call({ biz: oneOf(SEARCH_KEYWORD_BIZ) }, ({ biz }, { state, user }) => {
    for (const one of state.searches.values())
      if (one.owner === user.id && one.biz === biz) state.searches.delete(one.id)
  }),

  'community/search': call(
    {
      ...paged,
      keyword: text,
      event_type: maybe(oneOf(EVENT_TYPE)),
      gender: maybe(oneOf(GENDER_NAMES)),
      relation_type: maybe(oneOf(RELATION_NAMES)),
    },
    (request, caller) => {
      const { state } = caller
      const { keyword, event_type, cursor } = request
      rememberKeyword(caller, SEARCH_KEYWORD_BIZ.COMMUNITY, keyword)
      if (event_type === EVENT_TYPE.USER) return peopleFound(caller, request)

      const moments = momentPage(caller, stories(state, { keyword }), request)
      if (cursor) return { moments }
      const { users } = peopleFound(caller, request)
      const topics = page(topicsMatching(state, keyword), request, byHeat).rows
      return { moments, users, topics: topics.map((topic) => topicView(caller, topic)) }
    },
  ),
}
