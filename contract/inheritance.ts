import type { EventType } from './search'
import type { Call, Shareable, ValueOf } from './wire'

export const ACCOUNT_TYPE = { PHONE: 0, EMAIL: 1 } as const
export type AccountType = ValueOf<typeof ACCOUNT_TYPE>

/** What the code that an heir receives begins with, before its 64 characters. */
export const INHERIT_CODE_PREFIX = 'VNKEY'

/**
 * `phone` or `email` is there. The lists hold all that the owner can share, shared or not: also "无标签" and "未分类", and
 * "已删标签" and the like while what a deletion has put there is kept from the heirs.
 */
export interface Heir {
  id?: string
  username?: string
  phone?: string
  email?: string
  avatar?: string
  tags?: Shareable[]
  safe_box_folders?: Shareable[]
  categories?: Shareable[]
}

export interface InheritAccess {
  access_token?: string
  /** The kinds of which something is shared. */
  event_types?: EventType[]
}

export interface InheritanceCalls {
  'account/inherit': Call<object, { heirs?: Heir[] }>
  'account/inherit/heir/save': Call<{ heirs: Heir[] }>
  'account/inherit/delete': Call<{ ids: string[] }>
  /** Lists of ids; they replace the whole range. */
  'account/inherit/content/update': Call<{
    tags: string[]
    safe_box_folders: string[]
    key_day_categories: string[]
  }>
  'account/inherit/is_enable/update': Call<{ is_enable: boolean }>
  /** `token` is the 64 characters behind the prefix. */
  'account/inherit/token/check': Call<{ token: string }, { name?: string; avatar?: string }>
  'account/inherit/bind': Call<
    { token: string; account: string; code: string; type: AccountType },
    InheritAccess
  >
  'account/inherit/auth/token': Call<{ id: string }, InheritAccess>
}
