import {
  DISPLAY_TYPE,
  GENDER,
  OCCUPATIONS,
  type ProfileCalls,
  SCHOOL_STAGE,
  type UserProfileResponse,
} from '../../contract/profile'
import type { Account } from '../records/records'
import { newId } from '../records/secrets'
import { call, type Caller, type Handlers } from './call'
import { line, list, maybe, number, oneOf, paged, record, text, wording } from './forms'
import { local } from './local-time'
import { notFound, refuse } from './refusal'
import { author, ipLocation, relation } from './views'

const location = record({ country: line, province: line, city: line, district: line, street: line })

const MOST_SCHOOLS = 20

const school = record({
  name: wording('学校名称', 50),
  stage: oneOf(SCHOOL_STAGE),
  start_at: line,
  end_at: line,
  major: line,
  experience: line,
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

export const profile: Handlers<ProfileCalls> = {
  'user/profile': call({ user_id: text }, ({ user_id }, caller) => {
    const account = user_id ? caller.state.accounts.get(user_id) : caller.user
    if (!account) throw notFound()
    return profileOf(caller, account)
  }),

  'user/info/update': call({ username: line, avatar: maybe(line) }, ({ username, avatar }, caller) => {
    const { user } = caller
    // A verified name stays: the app sends along the one it knows.
    const name = (!user.real_name && username.trim()) || user.username
    caller.changeUser({ username: name, avatar: avatar ?? user.avatar })
  }),

  'user/desc/update': call({ desc: line }, (request, caller) => caller.changeUser(request)),

  'user/location/update': call({ location: maybe(location) }, ({ location }, caller) => {
    if (location) caller.changeUser({ location })
  }),

  'user/occupation/update': call({ occupation: oneOf(OCCUPATIONS) }, (request, caller) =>
    caller.changeUser(request),
  ),

  'user/current_company/update': call(
    { current_company: record({ name: line, title: line }) },
    (request, caller) => caller.changeUser(request),
  ),

  'user/hobbies/update': call({ hobbies: list(wording('爱好', 50), 50) }, (request, caller) =>
    caller.changeUser(request),
  ),

  'user/display_types/update': call(
    { display_types: list(oneOf(DISPLAY_TYPE), Object.keys(DISPLAY_TYPE).length) },
    (request, caller) => caller.changeUser(request),
  ),

  'user/gender/update': call({ gender: oneOf(GENDER) }, (request, caller) => caller.changeUser(request)),

  'user/school/save': call({ index: maybe(number), school }, ({ index, school }, caller) => {
    const { schools } = caller.user
    const position = index ?? schools.length
    if (index !== undefined && !schools[index]) throw notFound()
    if (position >= MOST_SCHOOLS) refuse(`最多添加${MOST_SCHOOLS}所学校`)
    caller.changeUser({ schools: schools.toSpliced(position, 1, school) })
    return { school }
  }),

  'user/school/delete': call({ index: number }, ({ index }, caller) => {
    const { schools } = caller.user
    if (!schools[index]) throw notFound()
    caller.changeUser({ schools: schools.toSpliced(index, 1) })
  }),

  colleges: call({ keyword: text, limit: paged.limit }, ({ keyword, limit }, { state }) => {
    const found = state.colleges.filter(({ name }) => name.includes(keyword.trim()))
    return { colleges: found.slice(0, limit) }
  }),

  'feedback/submit': call({ content: wording('反馈内容', 500) }, ({ content }, { state, user, now }) => {
    state.feedback.add({ id: newId(), owner: user.id, content, created_at: now })
  }),
}
