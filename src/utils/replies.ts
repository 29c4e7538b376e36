import type * as Wire from '@contract/stories'
import { type FieldsOf, listOf, record, text, time } from './answers'
import { call, type CallOptions } from './request'

/** What others have done with the user's stories. `jump_url` is a page of the app. */
const readReply = record({
  ...{ id: text, title: text, content: text, created_at: time, jump_url: text },
  sender: record({ id: text, username: text, avatar: text }),
  resource: record({ content: text, cover_url: text }),
} satisfies FieldsOf<Wire.MomentNotification>)
export type Reply = ReturnType<typeof readReply>

export const fetchRepliesToMe = (cursor: string, options: CallOptions) =>
  call(
    'moment/notifications',
    { cursor },
    options,
    record({ messages: listOf(readReply), next_cursor: text }),
  )
