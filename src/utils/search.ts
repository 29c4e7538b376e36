import type { UserBiz } from '@contract/people'
import type * as Wire from '@contract/search'
import { listOf, number, optional, record, text } from './answers'
import { readKeyDay } from './key-day/records'
import { readMoment, readMomentPage } from './moment/records'
import { readDisplayProfiles, relationFlags } from './people'
import { formatHometown, readPlace } from './profile'
import { call, type CallOptions } from './request'
import { readTopic } from './topic'

const readKeyword = record({ id: text, keyword: text })
export type SearchKeywordHistory = ReturnType<typeof readKeyword>

/** What the user has searched lately. The service keeps it by itself. */
export const fetchSearchKeywords = (biz: Wire.SearchKeywordBiz) =>
  call('search/keywords', { biz }, { isShowToast: false }, ({ histories }) => listOf(readKeyword)(histories))
export const deleteSearchKeywords = (ids: string[]) =>
  call('search/keywords/delete', { ids }, { isShowToast: true })
export const clearSearchKeywords = (biz: Wire.SearchKeywordBiz) =>
  call('search/keywords/clear', { biz }, { isShowToast: true })

/** The user's own moments and key days with a word. */
export const searchSiteKeyword = (keyword: string, options: CallOptions) =>
  call('search/site/keyword', { keyword }, options, ({ private_moments, key_days }) => ({
    moments: listOf(readMoment)(private_moments),
    keyDays: listOf(readKeyDay)(key_days),
  }))

/** Stories with a word: first the user's own, then other people's. */
export const searchStoriesByKeyword = (keyword: string, options: CallOptions) =>
  call('search/story/keyword', { keyword }, options, ({ private_moments, community_moments }) => [
    ...listOf(readMoment)(private_moments),
    ...listOf(readMoment)(community_moments),
  ])

export const searchSiteMoments = (filter: Wire.SiteFilter, options: CallOptions) =>
  call('search/site/moments', filter, options, ({ moments }) => listOf(readMoment)(moments))

const readName = record({ name: text })
const readFoundPerson = record({
  ...{ id: text, username: text, avatar: text, desc: text, ip_location: text, gender: text },
  display_profiles: readDisplayProfiles,
  profile: record({
    ...{ location: readPlace, schools: listOf(readName), occupation: text },
    ...{ current_company: record({ name: text, title: text }), hobbies: listOf(text) },
  }),
  ...relationFlags,
})
export type FoundPerson = ReturnType<typeof readFoundPerson>

/** Each can be searched: "深圳大学" finds others who were there. */
export function factsOf({ ip_location, profile, display_profiles }: FoundPerson): string[] {
  const { location, schools, occupation, current_company, hobbies } = profile
  const { name, title } = current_company
  const known = [
    ...[formatHometown(location), ...schools.map((school) => school.name), occupation],
    ...[[name, title].filter(Boolean).join(' · '), ...hobbies],
  ].filter((fact) => fact.trim())
  const shown = display_profiles.flatMap(({ display_text }) => display_text.split(/[|/]/))
  const facts = [ip_location, ...(known.length ? known : shown)].map((fact) => fact.trim())
  return [...new Set(facts.filter(Boolean))]
}

export const searchCommunity = (request: Wire.CommunitySearchRequest, options: CallOptions) =>
  call(
    'community/search',
    request,
    options,
    record({
      moments: optional(readMomentPage),
      users: listOf(readFoundPerson),
      topics: listOf(readTopic),
      next_cursor: text,
    }),
  )

const readSuggestion = record({ ...relationFlags, user: readFoundPerson, text })

/** People whom the user may know, or who match a word. */
export const fetchPeople = (
  request: { keyword?: string; biz: UserBiz; limit: number; cursor: string },
  options: CallOptions,
) =>
  call('users', request, options, ({ users, next_cursor }) => ({
    people: listOf(readSuggestion)(users).map(({ user, text: reason, ...flags }) => ({
      ...user,
      ...flags,
      desc: user.desc || reason,
    })),
    next_cursor: text(next_cursor),
  }))

const readYear = record({
  year: number,
  months: listOf(record({ month: number, count: number })),
})
export type CalendarYear = ReturnType<typeof readYear>

/** In which months the user has written, and how often. */
export const fetchMomentCalendar = (cursor: string, options: CallOptions) =>
  call(
    'moment/calendar',
    { cursor: cursor || undefined },
    options,
    record({ years: listOf(readYear), next_cursor: text }),
  )
