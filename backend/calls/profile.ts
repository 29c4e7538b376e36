import {
  DISPLAY_TYPE,
  GENDER,
  OCCUPATIONS,
  SCHOOL_STAGE,
  type UserProfileResponse,
} from '../../contract/profile'
import { call, type Caller } from '../call'
import { list, maybe, number, oneOf, paged, record, text, wording } from '../forms'
import type { Account } from '../records'
import { notFound } from '../refusal'
import { newId } from '../secrets'
import { author, ipLocation, local, relation } from '../views'

const location = record({ country: text, province: text, city: text, district: text, street: text })

const school = record({
  name: wording('学校名称', 50),
  stage: oneOf(SCHOOL_STAGE),
  start_at: text,
  end_at: text,
  major: text,
  experience: text,
})

function profileOf({ state, user }: Caller, account: Account): UserProfileResponse {
  const isOwn = account === user
  const { real_name, location, schools, occupation, current_company, hobbies, display_types, seen } = account
  const fans = state.follows.filter(({ followed }) => followed === account.id)
  const days = state.moments
    .filter(({ owner }) => owner === account.id)
    .map(({ moment_time }) => local(moment_time).format('YYYY-MM-DD'))
  return {
    user: { ...author(account), ...(isOwn && { phone: account.phone }) },
    profile: {
      real_name_info: { name: real_name?.name ?? '', ...(isOwn && { id_card: real_name?.id_card ?? '' }) },
      is_real_name_auth: Boolean(real_name),
      location,
      schools,
      occupation,
      current_company,
      hobbies,
      display_types,
      follow_count: state.follows.filter(({ owner }) => owner === account.id).length,
      fan_count: fans.length,
      record_day: new Set(days).size,
    },
    ip_location: ipLocation(account),
    ...relation(state, user, account),
    ...(isOwn && {
      new_fans_count: fans.filter(({ created_at }) => created_at > seen.fans).length,
      is_open_inherit: Boolean(state.heirs.find(({ owner }) => owner === account.id)),
      inherit_relations: state.handOvers
        .filter((handOver) => handOver.user === account.id)
        .map(({ owner }) => ({ id: owner, name: state.accounts.get(owner)?.username })),
    }),
  }
}

export const profile = [
  call('user/profile', { user_id: text }, ({ user_id }, caller) => {
    const account = user_id ? caller.state.accounts.get(user_id) : caller.user
    if (!account) throw notFound()
    return profileOf(caller, account)
  }),

  call('user/info/update', { username: text, avatar: maybe(text) }, ({ username, avatar }, { user }) => {
    // A verified name stays: the app sends along the one it knows.
    if (username.trim() && !user.real_name) user.username = username.trim()
    user.avatar = avatar ?? user.avatar
  }),

  call('user/desc/update', { desc: text }, ({ desc }, { user }) => void (user.desc = desc)),

  call('user/location/update', { location: maybe(location) }, ({ location }, { user }) => {
    user.location = location ?? user.location
  }),

  call('user/occupation/update', { occupation: oneOf(OCCUPATIONS) }, ({ occupation }, { user }) => {
    user.occupation = occupation
  }),

  call(
    'user/current_company/update',
    { current_company: record({ name: text, title: text }) },
    ({ current_company }, { user }) => void (user.current_company = current_company),
  ),

  call(
    'user/hobbies/update',
    { hobbies: list(text) },
    ({ hobbies }, { user }) => void (user.hobbies = hobbies),
  ),

  call(
    'user/display_types/update',
    { display_types: list(oneOf(DISPLAY_TYPE)) },
    ({ display_types }, { user }) => {
      user.display_types = display_types
    },
  ),

  call(
    'user/gender/update',
    { gender: oneOf(GENDER) },
    ({ gender }, { user }) => void (user.gender = gender),
  ),

  call('user/school/save', { index: maybe(number), school }, ({ index, school }, { user }) => {
    if (index === undefined) user.schools.push(school)
    else if (user.schools[index]) user.schools[index] = school
    else throw notFound()
    return { school }
  }),

  call('user/school/delete', { index: number }, ({ index }, { user }) => {
    if (!user.schools[index]) throw notFound()
    user.schools.splice(index, 1)
  }),

  call('colleges', { keyword: text, limit: paged.limit }, ({ keyword, limit }, { state }) => {
    const found = state.colleges.filter(({ name }) => name.includes(keyword.trim()))
    return { colleges: found.slice(0, limit) }
  }),

  call('feedback/submit', { content: wording('反馈内容', 500) }, ({ content }, { state, user, now }) => {
    state.feedback.add({ id: newId(), owner: user.id, content, created_at: now })
  }),
]
