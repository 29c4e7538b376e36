/*
 * Loads and changes the comments and likes of a moment, with readers that give the loaded answers
 * a fixed shape. Comments have two levels: one on the moment carries a page of its first replies,
 * and more replies come from the same endpoint with a parent_id. Lists are paged by a cursor.
 */
import type { Liker } from '@contract/people'
import type * as Wire from '@contract/stories'
import { type FieldsOf, flag, listOf, number, optional, record, text, time } from '../answers'
import { call, type CallOptions, callToDelete } from '../request'

const readSmallUser = record({ id: text, username: text, avatar: text })

/**
 * Shared by both levels. A reply is read without child_comments, so the nesting ends there.
 */
const commentFields = {
  ...{ id: text, moment_id: text, parent_id: text, content: text, created_at: time },
  ...{ user: readSmallUser, like_count: number, is_like: flag, child_count: number },
  /** Whom a reply answers, if that is a reply too. */
  reply_user: optional(record({ id: text, username: text })),
}
const readReply = record(commentFields)
const readReplyPage = record({ comments: listOf(readReply), next_cursor: text })

const readComment = record({
  ...commentFields,
  /** The first replies. */
  child_comments: readReplyPage,
} satisfies FieldsOf<Wire.MomentComment>)
const readCommentPage = record({ comments: listOf(readComment), next_cursor: text })

export type MomentReply = ReturnType<typeof readReply>
export type MomentComment = ReturnType<typeof readComment>

/**
 * The first page is asked for with '', which goes out as undefined.
 */
export const fetchMomentComments = (moment_id: string, cursor: string, options: CallOptions) =>
  call('moment/comments', { moment_id, cursor: cursor || undefined }, options, readCommentPage)

export const fetchReplies = (request: { moment_id: string; parent_id: string; cursor: string }) =>
  call('moment/comments', request, { isShowToast: true }, readReplyPage)

/** All replies of a thread, oldest first; undefined after an error. */
export async function fetchWholeThread(
  moment_id: string,
  parent_id: string,
): Promise<MomentReply[] | undefined> {
  const replies: MomentReply[] = []
  // Empty for the first page and again after the last, so the condition must be tested after the
  // request; a plain while loop would load nothing.
  let cursor = ''
  do {
    const [, page] = await fetchReplies({ moment_id, parent_id, cursor })
    // One failed page discards the replies gathered so far, so a caller can't take part of a
    // thread for the whole.
    if (!page) return undefined
    // Nothing is sorted here: the order is that in which the service sends the replies.
    replies.push(...page.comments)
    cursor = page.next_cursor
  } while (cursor)
  return replies
}

/** The comment on the story below which a reply stands. */
export const threadOf = ({ id, parent_id }: MomentReply): string => parent_id || id

export const createMomentComment = (moment_id: string, content: string) =>
  call('moment/comment/create', { moment_id, content }, { isShowToast: true })

/**
 * Takes the id of the comment that is answered, not that of the moment.
 */
export const replyMomentComment = (comment_id: string, content: string) =>
  call('moment/comment/reply', { comment_id, content }, { isShowToast: true })

/**
 * is_like is the wanted state, not a toggle, so a repeated request asks for the same result.
 */
export const likeMomentComment = (comment_id: string, is_like: boolean) =>
  call('moment/comment/like', { comment_id, is_like }, { isShowToast: false, retry: true })

/** Returns whether it is gone. */
export const deleteMomentComment = (comment_id: string) =>
  callToDelete('moment/comment/delete', { comment_id })

const readLiker = record({
  ...{ user: readSmallUser, created_at: time, is_follow: flag },
} satisfies FieldsOf<Liker>)
export type MomentLiker = ReturnType<typeof readLiker>

export const fetchMomentLikers = (
  request: { moment_id: string; limit: number; cursor?: string },
  options: CallOptions,
) => call('moment/likes', request, options, record({ likes: listOf(readLiker), next_cursor: text }))

export const reportMoment = (moment_id: string) => call('moment/report', { moment_id }, { isShowToast: true })

/** Whether the people and topics that the user follows have new stories. */
export const fetchFollowNews = () =>
  call('moment/follow/has_new', {}, { isShowToast: false }, ({ has_new }) => flag(has_new))
