import type * as Wire from '@contract/profile'
import { SCHOOL_STAGE } from '@contract/profile'
import type { BusEvents } from '@/kit/bus'
import { type FieldsOf, flag, listOf, number, record, text } from './answers'
import { readDisplayProfiles, relationFlags } from './people'
import { isNoCity, MUNICIPALITIES } from './region/municipalities'
import { call, type CallOptions } from './request'

export const readPlace = record({
  ...{ country: text, province: text, city: text, district: text, street: text },
} satisfies FieldsOf<Wire.ProfileLocation>)
type ProfileLocation = ReturnType<typeof readPlace>

const readSchool = record({
  ...{ name: text, stage: number, start_at: text, end_at: text, major: text, experience: text },
} satisfies FieldsOf<Wire.ProfileSchool>)
type ProfileSchool = ReturnType<typeof readSchool>

const readGender = (value: unknown) => number(value) as Wire.Gender

const readAnswer = record({
  user: record({
    ...{ id: text, username: text, avatar: text, phone: text, desc: text },
    ...{ gender: readGender, display_profiles: readDisplayProfiles },
  } satisfies FieldsOf<Wire.UserProfileResponse['user'] & object>),
  profile: record({
    real_name_info: record({ name: text, id_card: text }),
    is_real_name_auth: flag,
    location: readPlace,
    schools: listOf(readSchool),
    occupation: text,
    current_company: record({ name: text, title: text } satisfies FieldsOf<Wire.Company>),
    hobbies: listOf(text),
    display_types: listOf(number),
    ...{ follow_count: number, fan_count: number, record_day: number },
  } satisfies FieldsOf<Wire.UserProfileResponse['profile'] & object>),
  ip_location: text,
  new_fans_count: number,
  is_open_inherit: flag,
  inherit_relations: listOf(record({ id: text, name: text } satisfies FieldsOf<Wire.InheritRelation>)),
  ...relationFlags,
} satisfies FieldsOf<Wire.UserProfileResponse>)

/** Older services leave `is_mutual` to the app. */
export function readUserProfile(value: unknown) {
  const profile = readAnswer(value)
  const { is_mutual = profile.is_follow && profile.is_fan } = value as Wire.UserProfileResponse
  return { ...profile, is_mutual }
}

export type UserProfile = ReturnType<typeof readUserProfile>

/** Without a `user_id` the signed-in user's own. */
export const fetchUserProfile = (body: { user_id?: string }, options: CallOptions) =>
  call('user/profile', body, options, readUserProfile)

/** "杭州" for 浙江省杭州市, "北京" also for 北京城区 alone; '' if no place is known. */
export function formatHometown({ province, city, district }: ProfileLocation): string {
  const known = isNoCity(city) ? '' : city.replace(/(城区|郊县)$/, '')
  const place = MUNICIPALITIES.includes(province) ? province : known || district || province
  return place.trim().replace(/市$/, '')
}

const LEVELS: Record<number, string> = {
  [SCHOOL_STAGE.UNKNOWN]: '职业技术学校',
  [SCHOOL_STAGE.PRIMARY]: '小学',
  [SCHOOL_STAGE.MIDDLE]: '中学',
  [SCHOOL_STAGE.HIGH]: '中学',
  [SCHOOL_STAGE.UNIVERSITY]: '大学',
}

const schoolStageToLevel = (stage: number): string => LEVELS[stage] ?? ''

/** Schools as the profile's pages edit them. The `id` is the place in the list, which is all that the service knows. */
export const toSchoolForms = (schools: ProfileSchool[]) =>
  schools
    .filter(({ name }) => name)
    .map(({ name, stage, start_at, end_at, major, experience }, index) => ({
      id: String(index),
      schoolName: name.trim(),
      educationLevel: schoolStageToLevel(stage),
      admissionTime: start_at.trim(),
      graduationTime: end_at.trim(),
      major: major.trim(),
      experience: experience.trim(),
    }))
export type ProfileSchoolForm = ReturnType<typeof toSchoolForms>[number]

declare module '@/kit/bus' {
  interface BusEvents {
    /** The service has taken it: `before` is missing for a new school, `after` for a deleted one. */
    'profile-school-changed': { before?: ProfileSchoolForm; after?: ProfileSchoolForm }
  }
}

/** The schools after a change, with their new places. */
export function applySchoolChange(
  schools: ProfileSchoolForm[],
  { before, after }: BusEvents['profile-school-changed'],
): ProfileSchoolForm[] {
  const known = schools.findIndex(({ id }) => id === before?.id)
  const place = known < 0 ? schools.length : known
  const changed = [...schools.slice(0, place), ...(after ? [after] : []), ...schools.slice(place + 1)]
  return changed.map((school, index) => ({ ...school, id: String(index) }))
}

/** What the session keeps of the user's own profile. */
export const toUserInfo = ({ user, profile, ip_location, inherit_relations }: UserProfile) => ({
  ...{ id: user.id, username: user.username, nickname: user.username, gender: user.gender },
  ...{ avatar: user.avatar.trim(), phone: user.phone, desc: user.desc },
  display_profiles: user.display_profiles as Wire.DisplayProfile[],
  real_name: profile.real_name_info.name.trim(),
  is_real_name_auth: profile.is_real_name_auth,
  hometown: formatHometown(profile.location),
  school_badges: toSchoolForms(profile.schools).flatMap(({ schoolName }) => schoolName || []),
  occupation: profile.occupation,
  current_company_name: profile.current_company.name,
  current_company_title: profile.current_company.title,
  hobbies: profile.hobbies,
  ip_location,
  inherit_relations,
})

/** Returns whether the service has saved it. */
export async function saveHometown(
  place: Pick<ProfileLocation, 'province' | 'city' | 'district'>,
): Promise<boolean> {
  const location: Wire.ProfileLocation = { country: '', street: '', ...place }
  const [error] = await call('user/location/update', { location }, { isShowToast: true })
  return !error
}

const saving = { isShowToast: true } as const

export const saveAvatar = (avatar: string) => call('user/info/update', { avatar }, saving)
export const saveBio = (desc: string) => call('user/desc/update', { desc }, saving)
export const saveOccupation = (occupation: string) => call('user/occupation/update', { occupation }, saving)
export const saveCompany = (current_company: Wire.Company) =>
  call('user/current_company/update', { current_company }, saving)
export const saveHobbies = (hobbies: string[]) => call('user/hobbies/update', { hobbies }, saving)
export const saveGender = (gender: Wire.Gender) => call('user/gender/update', { gender }, saving)
/** What others see beside the user's name. */
export const saveDisplayTypes = (display_types: Wire.DisplayType[]) =>
  call('user/display_types/update', { display_types }, saving)

const STAGES: Record<string, Wire.SchoolStage> = {
  大学: SCHOOL_STAGE.UNIVERSITY,
  中学: SCHOOL_STAGE.HIGH,
  小学: SCHOOL_STAGE.PRIMARY,
}

/** As the service keeps it. */
export const toSchool = (form: Omit<ProfileSchoolForm, 'id'>) =>
  ({
    name: form.schoolName.trim(),
    stage: STAGES[form.educationLevel] ?? SCHOOL_STAGE.UNKNOWN,
    start_at: form.admissionTime,
    end_at: form.graduationTime,
    major: form.major.trim(),
    experience: form.experience.trim(),
  }) satisfies Wire.ProfileSchool

/** Without an `index` the school is added. */
export const saveSchool = (form: Omit<ProfileSchoolForm, 'id'>, index?: number) =>
  call(
    'user/school/save',
    {
      index,
      school: toSchool(form),
    },
    saving,
  )
export const deleteSchool = (index: number) => call('user/school/delete', { index }, saving)

/** The names of colleges that contain the keyword; undefined after an error. */
export async function findColleges(keyword: string): Promise<string[] | undefined> {
  const readNames = ({ colleges }: { colleges?: unknown }) => listOf(record({ name: text }))(colleges)
  const [, found] = await call('colleges', { keyword, limit: 100 }, { isShowToast: false }, readNames)
  return found?.map(({ name }) => name).filter(Boolean)
}
