import type { KeyDay } from './key-days'
import type { Moment, MomentPage } from './moments'
import type { CardUser, USER_RELATION_TYPE } from './people'
import type { GENDER, RelationFlags } from './profile'
import type { Topic } from './topics'
import type { Call, PageAnswer, PageRequest, ValueOf } from './wire'

export const SEARCH_KEYWORD_BIZ = { UNKNOWN: 0, SITE: 1, COMMUNITY: 2 } as const
export type SearchKeywordBiz = ValueOf<typeof SEARCH_KEYWORD_BIZ>

/** Kinds of things, which travel as texts. */
export const EVENT_TYPE = {
  UNKNOWN: 'EVENT_TYPE_UNKNOWN',
  SHORT_NOTE: 'EVENT_TYPE_SHORT_NOTE',
  KEY_DAY: 'EVENT_TYPE_KEY_DAY',
  CONTACT: 'EVENT_TYPE_CONTACT',
  SAFE_BOX: 'EVENT_TYPE_SAFE_BOX',
  STORY: 'EVENT_TYPE_STORY',
  MOMENT: 'EVENT_TYPE_MOMENT',
  TOPIC: 'EVENT_TYPE_TOPIC',
  USER: 'EVENT_TYPE_USER',
} as const
export type EventType = ValueOf<typeof EVENT_TYPE>

/** The community search alone names these two by text: "GENDER_MALE". */
export type GenderName = `GENDER_${keyof typeof GENDER}`
export type UserRelationName = `USER_RELATION_TYPE_${keyof typeof USER_RELATION_TYPE}`

export interface CommunityUser extends Omit<CardUser, 'gender'>, RelationFlags {
  gender?: GenderName
}

export interface CommunitySearchRequest extends PageRequest {
  keyword: string
  /** `EVENT_TYPE.USER` looks for people only; without it everything is searched. */
  event_type?: EventType
  gender?: GenderName
  relation_type?: UserRelationName
}

export interface CommunitySearchAnswer extends PageAnswer {
  moments?: MomentPage
  users?: CommunityUser[]
  topics?: Topic[]
}

export interface SiteFilter {
  /** "YYYY-MM" */
  date?: string
  tag_id?: string
  has_image?: boolean
  has_video?: boolean
  is_public?: boolean
  keyword?: string
}

export interface SearchKeywordHistory {
  id?: string
  keyword?: string
}

export interface SearchCalls {
  'search/site/keyword': Call<{ keyword: string }, { private_moments?: Moment[]; key_days?: KeyDay[] }>
  'search/site/moments': Call<SiteFilter, { moments?: Moment[] }>
  'search/story/keyword': Call<
    { keyword: string },
    { private_moments?: Moment[]; community_moments?: Moment[] }
  >
  'search/keywords': Call<{ biz: SearchKeywordBiz }, { histories?: SearchKeywordHistory[] }>
  'search/keywords/delete': Call<{ ids: string[] }>
  'search/keywords/clear': Call<{ biz: SearchKeywordBiz }>
  'community/search': Call<CommunitySearchRequest, CommunitySearchAnswer>
}
