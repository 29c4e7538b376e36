import type * as Wire from '@contract/topics'
import { type FieldsOf, flag, listOf, number, record, text, time } from './answers'
import { call, type CallOptions } from './request'

export const readTopic = record({
  ...{ id: text, name: text, desc: text, icon_url: text, image_url: text, created_at: time },
  ...{ hot_value: number, moment_count: number, read_count: number, is_follow: flag, has_new: flag },
} satisfies FieldsOf<Wire.Topic>)
export type Topic = ReturnType<typeof readTopic>

const readTopicPage = record({ topics: listOf(readTopic), next_cursor: text })

export const fetchTopics = (request: Wire.TopicsRequest, options: CallOptions) =>
  call('topics', request, options, readTopicPage)

export const followTopic = (id: string, is_follow: boolean) =>
  call('topic/follow', { id, is_follow }, { isShowToast: true, retry: true })

/** 999, 1.2K, 12.0W: unlike the counts of moments. */
export function formatTopicCount(count: number): string {
  if (count >= 10_000) return `${(count / 10_000).toFixed(1)}W`
  return count >= 1000 ? `${(count / 1000).toFixed(1)}K` : String(count)
}
