import type { Author } from './moments'
import type { Company, ProfileLocation, RelationFlags, SmallUser } from './profile'
import type { Call, PageAnswer, PageRequest, Time, ValueOf } from './wire'

export const USER_BIZ = { UNKNOWN: 0, RECOMMEND: 1, ALUMNI: 2, SAME_CITY: 3 } as const
export type UserBiz = ValueOf<typeof USER_BIZ>

export const USER_RELATION_TYPE = { UNKNOWN: 0, FOLLOWING: 1, FANS: 2, MUTUAL: 3 } as const
export type UserRelationType = ValueOf<typeof USER_RELATION_TYPE>

/** A person on a card. */
export interface CardUser extends Author {
  real_name?: string
  profile?: {
    location?: Pick<ProfileLocation, 'city'>
    schools?: { name?: string }[]
    occupation?: string
    current_company?: Company
    hobbies?: string[]
  }
  ip_location?: string
}

export interface UserCardItem extends RelationFlags {
  user?: CardUser
  /** Why the person is shown. */
  text?: string
  location?: { city?: string; district?: string; name?: string }
  schools?: { name?: string }[]
}

export interface UserRelation extends RelationFlags {
  user?: SmallUser & { desc?: string }
}

export interface Liker {
  user?: SmallUser
  created_at?: Time
  is_follow?: boolean
}

export interface PeopleCalls {
  users: Call<PageRequest & { keyword?: string; biz?: UserBiz }, PageAnswer & { users?: UserCardItem[] }>
  'user/follow': Call<{ follow_user_id: string; is_follow: boolean }>
  'user/relations': Call<
    PageRequest & { type: UserRelationType; keyword?: string },
    PageAnswer & { relations?: UserRelation[] }
  >
}
