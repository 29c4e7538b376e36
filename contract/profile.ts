import type { Call, Count, ValueOf } from './wire'

export const GENDER = { UNKNOWN: 0, MALE: 1, FEMALE: 2 } as const
export type Gender = ValueOf<typeof GENDER>

/** The app sends "中学" as `HIGH` and "职业技术学校" as `UNKNOWN`. */
export const SCHOOL_STAGE = { UNKNOWN: 0, PRIMARY: 1, MIDDLE: 2, HIGH: 3, UNIVERSITY: 4 } as const
export type SchoolStage = ValueOf<typeof SCHOOL_STAGE>

/** Which part of the profile is shown beside the name. */
export const DISPLAY_TYPE = { SCHOOL: 1, COMPANY: 2, OCCUPATION: 3, HOBBIES: 4, HOMETOWN: 5 } as const
export type DisplayType = ValueOf<typeof DISPLAY_TYPE>

export const OCCUPATIONS = ['互联网/IT', '金融', '教育', '医疗', '学生', '自由职业', '其他'] as const

export interface DisplayProfile {
  display_type?: DisplayType
  display_text?: string
}

/** How the caller and the user shown stand to each other. */
export interface RelationFlags {
  /** The caller follows the user. */
  is_follow?: boolean
  /** The user follows the caller. */
  is_fan?: boolean
  is_mutual?: boolean
}

export interface SmallUser {
  id?: string
  username?: string
  avatar?: string
}

export interface ProfileLocation {
  country?: string
  province?: string
  city?: string
  district?: string
  street?: string
}

export interface ProfileSchool {
  name?: string
  stage?: SchoolStage
  /** A year, as text. */
  start_at?: string
  end_at?: string
  major?: string
  experience?: string
}

export interface Company {
  name?: string
  title?: string
}

/** An owner whose inheritance was handed over to this user. */
export interface InheritRelation {
  id?: string
  name?: string
}

export interface UserProfileResponse extends RelationFlags {
  user?: SmallUser & { gender?: Gender; phone?: string; desc?: string; display_profiles?: DisplayProfile[] }
  profile?: {
    real_name_info?: { name?: string; id_card?: string }
    is_real_name_auth?: boolean
    location?: ProfileLocation
    schools?: ProfileSchool[]
    occupation?: string
    current_company?: Company
    hobbies?: string[]
    display_types?: DisplayType[]
    follow_count?: Count
    fan_count?: Count
    /** Days that hold a moment. */
    record_day?: Count
  }
  ip_location?: string
  new_fans_count?: Count
  is_open_inherit?: boolean
  inherit_relations?: InheritRelation[]
}

export interface ProfileCalls {
  /** Without `user_id` the caller's own. */
  'user/profile': Call<{ user_id?: string }, UserProfileResponse>
  'user/info/update': Call<{ username?: string; avatar?: string }>
  'user/desc/update': Call<{ desc: string }>
  'user/location/update': Call<{ location?: ProfileLocation }>
  'user/occupation/update': Call<{ occupation: string }>
  'user/current_company/update': Call<{ current_company: Company }>
  'user/hobbies/update': Call<{ hobbies: string[] }>
  'user/display_types/update': Call<{ display_types: DisplayType[] }>
  'user/gender/update': Call<{ gender: Gender }>
  /** `index` is the place in the profile's `schools`; without it the school is added at the end. */
  'user/school/save': Call<{ index?: number; school: ProfileSchool }, { school?: ProfileSchool }>
  'user/school/delete': Call<{ index: number }>
  colleges: Call<{ keyword: string; limit?: Count }, { colleges?: { id?: string; name?: string }[] }>
  'feedback/submit': Call<{ content: string }>
}
