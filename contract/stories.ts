import type { Liker } from './people'
import type { SmallUser } from './profile'
import type { Call, Count, PageAnswer, PageRequest, Time } from './wire'

export type CommentPage = PageAnswer & { comments?: MomentComment[] }

export interface MomentComment {
  id?: string
  moment_id?: string
  /** The comment under which a reply stands. */
  parent_id?: string
  user?: SmallUser
  /** Whom a reply answers, when that is itself a reply. */
  reply_user?: Pick<SmallUser, 'id' | 'username'>
  content?: string
  created_at?: Time
  like_count?: Count
  is_like?: boolean
  child_count?: Count
  /** The first page of the replies. */
  child_comments?: CommentPage
}

export interface MomentNotification {
  id?: string
  sender?: SmallUser
  title?: string
  created_at?: Time
  content?: string
  resource?: { content?: string; cover_url?: string }
  /** A route in the app. */
  jump_url?: string
}

export interface StoryCalls {
  'moment/likes': Call<PageRequest & { moment_id: string }, PageAnswer & { likes?: Liker[] }>
  'moment/comments': Call<PageRequest & { moment_id: string; parent_id?: string }, CommentPage>
  'moment/comment/create': Call<{ moment_id: string; content: string }>
  'moment/comment/reply': Call<{ comment_id: string; content: string }>
  'moment/comment/like': Call<{ comment_id: string; is_like: boolean }>
  'moment/comment/delete': Call<{ comment_id: string }>
  'moment/report': Call<{ moment_id: string }>
  'moment/follow/has_new': Call<object, { has_new?: boolean }>
  'moment/notifications': Call<PageRequest, PageAnswer & { messages?: MomentNotification[] }>
  'moment/notifications/unread/count': Call<object, { unread_count?: Count }>
}
