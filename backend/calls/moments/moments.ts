import { type CalendarYear, MOMENT_BIZ, type MomentCalls, type MomentVideo } from '../../../contract/moments'
import { SEARCH_KEYWORD_BIZ } from '../../../contract/search'
import { blankMoment } from '../../records/blanks'
import { keysIn } from '../../records/objects'
import type { StoredMoment } from '../../records/records'
import { newId } from '../../records/secrets'
import { removeWithAll } from '../../records/state'
import { pairId } from '../../records/table'
import { call, type Caller, type Handlers } from '../call'
import { flag, type Form, id, line, list, maybe, number, oneOf, paged, record, text } from '../forms'
import { rememberKeyword } from '../keywords'
import { local } from '../local-time'
import { page } from '../paging'
import { place } from '../places'
import { refuse } from '../refusal'
import { momentView } from '../views'
import {
  byMomentTime,
  followedStories,
  markedMoments,
  momentPage,
  ownMoments,
  stories,
  visibleMoment,
} from './feeds'
import { tagBar } from './tags'

const FIRST_PAGE = { cursor: '', limit: 10 }
const YEARS_A_PAGE = 3
const MOST_MEDIA = 100

const size = maybe(number)
const video: Form<MomentVideo> = record({
  url: line,
  cover_url: line,
  width: size,
  height: size,
  video_width: size,
  video_height: size,
  cover_width: size,
  cover_height: size,
  poster_width: size,
  poster_height: size,
})

/** Public moments stand in the community with their topics, private ones nowhere. */
const publishing = (
  { state, instant }: Caller,
  { is_public, published_at }: StoredMoment,
  isPublic: boolean,
  topics: string[],
): Partial<StoredMoment> => ({
  is_public: isPublic,
  published_at: isPublic && !is_public ? instant : published_at,
  topics: isPublic ? state.topics.pick(topics).map(({ id }) => id) : [],
})

const newest = (moments: StoredMoment[]) => Math.max(0, ...moments.map(({ published_at }) => published_at))

const newMoment = (owner: string, now: number): StoredMoment => ({
  ...blankMoment,
  id: newId(),
  owner,
  created_at: now,
  published_at: now,
  moment_time: now,
})

export const moments: Handlers<MomentCalls> = {
  home_page: call({}, (_, caller) => {
    const own = ownMoments(caller)
    const featured = own.filter(({ is_featured }) => is_featured)
    return {
      featured_moments: momentPage(caller, featured, FIRST_PAGE, byMomentTime).moments,
      moment_tags: tagBar(caller),
      personal_moments: momentPage(caller, own, FIRST_PAGE, byMomentTime),
    }
  }),

  moments: call(
    {
      ...paged,
      biz: maybe(oneOf(MOMENT_BIZ)),
      tag_id: text,
      topic_id: text,
      user_id: text,
      city: text,
      keyword: text,
      is_featured: flag,
    },
    (request, caller) => {
      const { state, user } = caller
      switch (request.biz) {
        case MOMENT_BIZ.COMMUNITY: {
          rememberKeyword(caller, SEARCH_KEYWORD_BIZ.COMMUNITY, request.keyword)
          const found = stories(state, request)
          const follow = state.topicFollows.get(pairId(user.id, request.topic_id))
          if (follow) state.topicFollows.change(follow.id, { seen_at: newest(found) })
          return momentPage(caller, found, request)
        }
        case MOMENT_BIZ.FOLLOW: {
          const followed = followedStories(caller)
          if (!request.cursor) caller.see({ follow_feed: newest(followed) })
          return momentPage(caller, followed, request)
        }
        case MOMENT_BIZ.LIKE:
          return markedMoments(caller, state.likes, request)
        case MOMENT_BIZ.COLLECT:
          return markedMoments(caller, state.collections, request)
        case MOMENT_BIZ.OTHER: {
          const author = request.user_id || user.id
          return momentPage(
            caller,
            stories(state, {}).filter(({ owner }) => owner === author),
            request,
          )
        }
        default: {
          const own = ownMoments(caller, request.tag_id)
          const shown = request.is_featured ? own.filter(({ is_featured }) => is_featured) : own
          return momentPage(caller, shown, request, byMomentTime)
        }
      }
    },
  ),

  moment: call({ id }, ({ id }, caller) => {
    const moment = visibleMoment(caller, id)
    const isRead = moment.owner !== caller.user.id
    const read = isRead ? caller.state.moments.change(id, { read_count: moment.read_count + 1 }) : moment
    return { moment: momentView(caller, read) }
  }),

  'moment/save': call(
    {
      id: text,
      title: text,
      content: text,
      is_public: flag,
      is_plain_content: flag,
      is_featured: flag,
      location: maybe(place),
      tag_ids: list(text),
      topic_ids: list(text),
      media: record({ image_urls: list(line, MOST_MEDIA), videos: list(video, MOST_MEDIA) }),
      moment_time: number,
    },
    ({ id, is_public, tag_ids, topic_ids, ...content }, caller) => {
      const { state, user, instant } = caller
      const { title, media } = content
      // A draft may still name what has been deleted with another moment.
      if (keysIn(media).some((key) => !state.objects.has(key))) refuse('部分媒体已被删除，请移除后重试')
      const init_has_media = !title && media.image_urls.length + media.videos.length > 0
      const moment = id ? caller.own(state.moments, id) : { ...newMoment(user.id, instant), init_has_media }
      const ownTags = state.tags.pick(tag_ids).filter(({ owner }) => owner === user.id)
      const tags = ownTags.map((tag) => tag.id)
      state.moments.add({
        ...moment,
        ...content,
        tags,
        // No heir gets what was written for tags that have been deleted meanwhile.
        is_withheld: tag_ids.length ? !tags.length : moment.is_withheld && !moment.tags.length,
        ...publishing(caller, moment, is_public, topic_ids),
      })
      return { id: moment.id }
    },
  ),

  'moment/delete': call({ id }, ({ id }, caller) =>
    removeWithAll(caller.state, caller.own(caller.state.moments, id).id),
  ),

  'moment/is_featured/update': call({ id, is_featured: flag }, ({ id, is_featured }, caller) => {
    const { moments } = caller.state
    moments.change(caller.own(moments, id).id, { is_featured })
  }),

  'moment/is_public/update': call(
    { id, is_public: flag, topic_ids: list(text) },
    ({ id, is_public, topic_ids }, caller) => {
      const { moments } = caller.state
      moments.change(id, publishing(caller, caller.own(moments, id), is_public, topic_ids))
    },
  ),

  'moment/like': call({ moment_id: id, is_like: flag }, ({ moment_id, is_like }, caller) => {
    const { like_count } = mark(caller, 'likes', moment_id, is_like)
    return { is_like, like_count }
  }),

  'moment/collect': call({ moment_id: id, is_collect: flag }, ({ moment_id, is_collect }, caller) => {
    const { collect_count } = mark(caller, 'collections', moment_id, is_collect)
    return { is_collect, collect_count }
  }),

  'moment/calendar': call(paged, ({ cursor }, caller) => {
    const months = ownMoments(caller).map(({ moment_time }) => local(moment_time).format('YYYY-M'))
    const years = [...new Set(months.map((month) => month.split('-')[0]!))]
    const { rows, next_cursor } = page(
      years.map((id) => ({ id })),
      { cursor, limit: YEARS_A_PAGE },
      ({ id }) => [Number(id)],
    )
    const yearView = ({ id }: { id: string }): CalendarYear => ({
      year: Number(id),
      months: Array.from({ length: 12 }, (_, index) => ({
        month: index + 1,
        count: months.filter((month) => month === `${id}-${index + 1}`).length,
      })),
    })
    return { years: rows.map(yearView), next_cursor }
  }),
}

/** Likes or collects a moment, once for each user, and answers how it stands now. */
function mark(caller: Caller, kind: 'likes' | 'collections', id: string, isOn: boolean) {
  const { state, user, instant } = caller
  const moment = visibleMoment(caller, id)
  state[kind].mark({ id: pairId(user.id, id), owner: user.id, moment: id, created_at: instant }, isOn)
  return momentView(caller, moment)
}
