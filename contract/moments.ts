import type { SelectedLocation } from './places'
import type { DisplayProfile, Gender, RelationFlags, SmallUser } from './profile'
import type { Topic } from './topics'
import type { Call, Count, PageAnswer, PageRequest, Shareable, Time, ValueOf } from './wire'

/** Which list of moments is asked for. */
export const MOMENT_BIZ = {
  UNKNOWN: 0,
  PERSONAL: 1,
  COMMUNITY: 2,
  LIKE: 3,
  COLLECT: 4,
  OTHER: 5,
  FOLLOW: 6,
} as const
export type MomentBiz = ValueOf<typeof MOMENT_BIZ>

export const AI_IMAGE_STATUS = { UNKNOWN: 0, PROCESSING: 1, COMPLETED: 2, FAILED: 3 } as const
export type AiImageStatus = ValueOf<typeof AI_IMAGE_STATUS>

/** Ids that stand among the real tags: all moments, and those without a tag. */
export const PSEUDO_TAG = { ALL: '-1', UNTAGGED: '0' } as const

export type MomentTag = Shareable

type Side = 'width' | 'height'

/** Some sources tell the size under another name. */
export type MomentVideo = { url?: string; cover_url?: string } & {
  [Key in Side | `${'video' | 'cover' | 'poster'}_${Side}`]?: Count
}

export interface MomentMedia {
  image_urls?: string[]
  videos?: MomentVideo[]
}

export interface Author extends SmallUser {
  phone?: string
  desc?: string
  gender?: Gender
  is_real_name?: boolean
  display_profiles?: DisplayProfile[]
}

export interface Moment extends RelationFlags {
  id?: string
  title?: string
  /** Holds markup only when `is_plain_content` is false. */
  content?: string
  is_plain_content?: boolean
  ai_summary?: string
  /** The moment was begun from a photo or a video. */
  init_has_media?: boolean
  media?: MomentMedia
  location?: SelectedLocation
  tags?: MomentTag[]
  topics?: Topic[]
  user?: Author
  is_public?: boolean
  is_featured?: boolean
  like_count?: Count
  comment_count?: Count
  collect_count?: Count
  read_count?: Count
  is_like?: boolean
  is_collect?: boolean
  created_at?: Time
  published_at?: Time
  /** `published_at` as the service words it. */
  published_at_text?: string
  /** The date that the owner gave the moment. */
  moment_time?: Time
}

export type MomentPage = PageAnswer & { moments?: Moment[] }

export interface MomentsRequest extends PageRequest {
  biz?: MomentBiz
  tag_id?: string
  topic_id?: string
  user_id?: string
  city?: string
  keyword?: string
  is_featured?: boolean
}

export interface MomentSaveRequest {
  /** Only when an existing moment is edited. */
  id?: string
  title: string
  content: string
  is_public: boolean
  is_plain_content: boolean
  is_featured: boolean
  location?: SelectedLocation
  tag_ids: string[]
  topic_ids: string[]
  media: MomentMedia
  moment_time: number
}

export interface HomePage {
  featured_moments?: Moment[]
  /** What older services call `featured_moments`. */
  moments?: Moment[]
  moment_tags?: MomentTag[]
  personal_moments?: MomentPage
}

export interface CalendarYear {
  year?: number
  months?: { month?: number; count?: number }[]
}

export interface MomentCalls {
  home_page: Call<object, HomePage>
  moments: Call<MomentsRequest, MomentPage>
  moment: Call<{ id: string }, { moment?: Moment }>
  'moment/save': Call<MomentSaveRequest, { id?: string }>
  'moment/delete': Call<{ id: string }>
  'moment/is_featured/update': Call<{ id: string; is_featured: boolean }>
  'moment/is_public/update': Call<{ id: string; is_public: boolean; topic_ids?: string[] }>
  'moment/like': Call<{ moment_id: string; is_like: boolean }, { is_like?: boolean; like_count?: Count }>
  'moment/collect': Call<
    { moment_id: string; is_collect: boolean },
    { is_collect?: boolean; collect_count?: Count }
  >
  'moment/calendar': Call<PageRequest, PageAnswer & { years?: CalendarYear[] }>
}

export interface AssistantCalls {
  'ai/title/generate': Call<{ content: string }, { title?: string }>
  'ai/image/generate/submit': Call<{ content: string }, { task_id?: string }>
  'ai/image/generate/status': Call<{ task_id: string }, { status?: AiImageStatus; image_url?: string }>
  import_link: Call<{ link: string }, { content?: string }>
  ocr: Call<{ image_url: string }, { content?: string }>
}

export interface TagCalls {
  'moment/tags': Call<{ include_untag?: boolean }, { tags?: MomentTag[] }>
  /** With `id` the tag is renamed. */
  'moment/tag/save': Call<{ id?: string; name: string }>
  'moment/tag/delete': Call<{ id: string }>
  'moment/tags/sort': Call<{ tag_ids: string[] }>
}
