import type { Call, Count, PageAnswer, PageRequest, Time, ValueOf } from './wire'

export const TOPIC_BIZ = { UNKNOWN: 0, RECOMMEND: 1, FOLLOW: 2, HOT: 3 } as const
export type TopicBiz = ValueOf<typeof TOPIC_BIZ>

export const TOPIC_ORDER_BY = { UNKNOWN: 0, CREATED_AT: 1, HOT: 2 } as const
export type TopicOrderBy = ValueOf<typeof TOPIC_ORDER_BY>

export interface Topic {
  id?: string
  name?: string
  desc?: string
  icon_url?: string
  image_url?: string
  hot_value?: Count
  moment_count?: Count
  read_count?: Count
  created_at?: Time
  is_follow?: boolean
  /** A followed topic has stories that the caller hasn't fetched yet. */
  has_new?: boolean
}

export interface TopicsRequest extends PageRequest {
  biz?: TopicBiz
  keyword?: string
  order_by?: TopicOrderBy
}

export interface TopicCalls {
  topics: Call<TopicsRequest, PageAnswer & { topics?: Topic[] }>
  'topic/follow': Call<{ id: string; is_follow: boolean }>
}
