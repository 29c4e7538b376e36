import type { CommentPage, MomentComment, MomentNotification, StoryCalls } from '../../../contract/stories'
import type { Comment, Reaction, StoredMoment } from '../../records/records'
import { newId } from '../../records/secrets'
import { removeWithAll, type State } from '../../records/state'
import { pairId } from '../../records/table'
import { call, type Caller, type Handlers } from '../call'
import { flag, id, paged, text, wording } from '../forms'
import { page } from '../paging'
import { notFound } from '../refusal'
import { smallUser, type Whole } from '../views'
import { followedStories, visibleMoment } from './feeds'

const LONGEST_COMMENT = 1000
const FIRST_PAGE = { cursor: '', limit: 10 }
const SNAPSHOT = '?x-tos-process=video/snapshot,t_1000,f_jpg'

type PageOf = typeof FIRST_PAGE

const byTime = ({ created_at }: { created_at: number }) => [created_at]

const repliesTo = ({ comments }: State, id: string) =>
  comments.naming(id).filter(({ parent }) => parent === id)

const replies = (caller: Caller, parent: string, request: PageOf) =>
  commentPage(caller, repliesTo(caller.state, parent), request, ({ created_at }) => [-created_at])

function commentPage(
  caller: Caller,
  comments: Comment[],
  request: PageOf,
  rankOf: (comment: Comment) => number[],
): CommentPage {
  const { rows, next_cursor } = page(comments, request, rankOf)
  return { comments: rows.map((comment) => commentView(caller, comment)), next_cursor }
}

function commentView(caller: Caller, comment: Comment): Whole<MomentComment> {
  const { state, user } = caller
  const { id, moment, parent, reply_user, content, created_at } = comment
  const answered = state.accounts.get(reply_user ?? '')
  return {
    id,
    moment_id: moment,
    parent_id: parent,
    user: smallUser(state.accounts.get(comment.owner)!),
    reply_user: answered && { id: answered.id, username: answered.username },
    content,
    created_at: Math.floor(created_at),
    like_count: state.commentLikes.naming(id).length,
    is_like: state.commentLikes.has(pairId(user.id, id)),
    child_count: repliesTo(state, id).length,
    child_comments: parent ? undefined : replies(caller, id, FIRST_PAGE),
  }
}

/** A comment that the caller may see, since he may see its story. */
function visibleComment(caller: Caller, id: string): Comment {
  const comment = caller.state.comments.get(id)
  if (!comment) throw notFound()
  visibleMoment(caller, comment.moment)
  return comment
}

/** What others have said and done under the caller's stories. */
function notices({ state, user }: Caller): (Comment | Reaction)[] {
  const isNews = ({ owner, moment }: Reaction) =>
    owner !== user.id && state.moments.get(moment)?.owner === user.id
  return [...state.comments.filter(isNews), ...state.likes.filter(isNews)]
}

function noticeView({ state, user }: Caller, notice: Comment | Reaction): MomentNotification {
  const moment = state.moments.get(notice.moment)!
  const comment = 'content' in notice ? notice : undefined
  const answered = comment?.reply_user ?? state.comments.get(comment?.parent ?? '')?.owner
  return {
    id: notice.id,
    sender: smallUser(state.accounts.get(notice.owner)!),
    title: !comment ? '赞了你的故事' : answered === user.id ? '回复了你' : '评论了你的故事',
    created_at: Math.floor(notice.created_at),
    content: comment?.content ?? '',
    resource: { content: moment.title || moment.content, cover_url: coverOf(moment) },
    jump_url: `/pages/community-story-detail/index?id=${moment.id}${comment ? '&anchor=comment' : ''}`,
  }
}

function coverOf({ media: { image_urls = [], videos = [] } }: StoredMoment): string {
  const [video] = videos
  return image_urls[0] ?? (video ? video.cover_url || video.url + SNAPSHOT : '')
}

export const comments: Handlers<StoryCalls> = {
  'moment/likes': call({ ...paged, moment_id: id }, ({ moment_id, ...request }, caller) => {
    const { state, user } = caller
    visibleMoment(caller, moment_id)
    const likes = state.likes.filter(({ moment }) => moment === moment_id)
    const { rows, next_cursor } = page(likes, request, byTime)
    return {
      likes: rows.map(({ owner, created_at }) => ({
        user: smallUser(state.accounts.get(owner)!),
        created_at: Math.floor(created_at),
        is_follow: state.follows.has(pairId(user.id, owner)),
      })),
      next_cursor,
    }
  }),

  'moment/comments': call(
    { ...paged, moment_id: id, parent_id: text },
    ({ moment_id, parent_id, ...request }, caller) => {
      visibleMoment(caller, moment_id)
      if (parent_id) return replies(caller, visibleComment(caller, parent_id).id, request)
      const comments = caller.state.comments.filter(({ moment, parent }) => moment === moment_id && !parent)
      return commentPage(caller, comments, request, byTime)
    },
  ),

  'moment/comment/create': call(
    { moment_id: id, content: wording('评论', LONGEST_COMMENT) },
    ({ moment_id, content }, caller) => {
      const { state, user, instant } = caller
      const { id: moment } = visibleMoment(caller, moment_id)
      state.comments.add({ id: newId(), owner: user.id, moment, content, created_at: instant })
    },
  ),

  'moment/comment/reply': call(
    { comment_id: id, content: wording('回复', LONGEST_COMMENT) },
    ({ comment_id, content }, caller) => {
      const { state, user, instant } = caller
      const { id, owner, moment, parent } = visibleComment(caller, comment_id)
      state.comments.add({
        id: newId(),
        owner: user.id,
        moment,
        parent: parent ?? id,
        reply_user: parent && owner,
        content,
        created_at: instant,
      })
    },
  ),

  'moment/comment/like': call({ comment_id: id, is_like: flag }, ({ comment_id, is_like }, caller) => {
    const { state, user } = caller
    const { id: comment } = visibleComment(caller, comment_id)
    state.commentLikes.mark({ id: pairId(user.id, comment), owner: user.id, comment }, is_like)
  }),

  'moment/comment/delete': call({ comment_id: id }, ({ comment_id }, caller) =>
    removeWithAll(caller.state, caller.own(caller.state.comments, comment_id).id),
  ),

  'moment/report': call({ moment_id: id }, ({ moment_id }, caller) => {
    const { state, user, now } = caller
    const { id: moment } = visibleMoment(caller, moment_id)
    state.reports.mark({ id: pairId(user.id, moment), owner: user.id, moment, created_at: now }, true)
  }),

  'moment/follow/has_new': call({}, (_, caller) => ({
    has_new: followedStories(caller).some(({ published_at }) => published_at > caller.user.seen.follow_feed),
  })),

  'moment/notifications': call(paged, (request, caller) => {
    const { state } = caller
    const { rows, next_cursor } = page(notices(caller), request, byTime)
    if (!request.cursor) {
      caller.see({ notifications: rows[0]?.created_at ?? 0 })
      if (state.settings.unread_count !== undefined) state.configure({ unread_count: undefined })
    }
    return { messages: rows.map((notice) => noticeView(caller, notice)), next_cursor }
  }),

  'moment/notifications/unread/count': call({}, (_, caller) => ({
    unread_count:
      caller.state.settings.unread_count ??
      notices(caller).filter(({ created_at }) => created_at > caller.user.seen.notifications).length,
  })),
}
