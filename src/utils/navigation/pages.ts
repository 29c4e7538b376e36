/*
 * Ties every route to the names of its query parameters, so that the compiler checks both the
 * address and those who read it. An opener builds the address with `pageUrl`, which encodes the
 * values, and the opened page gets them back decoded through `onPageLoad`. Both take their names
 * from `PageQueries`, so a parameter renamed there shows up at both ends. None of this is checked
 * at run time.
 */
import { onLoad } from '@/kit/pages'
import { safeDecode } from '@/utils/safe-decode'

/** All pages with the query parameters they read. Used by the page and by those who open it. */
export interface PageQueries {
  'pages/launch/index': never
  'pages/common/GlobalConfirmDialog':
    'title' | 'content' | 'confirmText' | 'cancelText' | 'targetUrl' | 'eventId'
  'pages/auth/index': 'from' | 'redirect' | 'defer'
  'pages/login/phone': never
  'pages/login/code': 'phone'
  'pages/login/realname': 'type' | 'nextUrl' | 'realName'
  'pages/login/profile-fill': never
  'pages/login/one-click': never
  'pages/home/index': 'vaultFallbackTab'
  'pages/vault/index': never
  'pages/home/safety-description': never
  'pages/user/settings/index': never
  'pages/user/help/index': never
  'pages/user/settings/collection/index': 'tab'
  'pages/home/components/storyFeed/ShareStory': never
  'pages/user/index': never
  'pages/user/emergency/index': never
  'pages/user/emergency/edit': never
  'pages/user/personal-home/index': 'user_id'
  'pages/user/profile/index': never
  'pages/user/profile/education-edit': 'school'
  'pages/user/profile/school-search': 'schoolType'
  'pages/user/region-picker/index': 'currentRegion' | 'title' | 'placeholder' | 'eventName' | 'submitMode'
  'pages/user/relations/index': 'type'
  'pages/user/settings/security': never
  'pages/user/settings/notification': never
  'pages/user/settings/general': never
  'pages/user/settings/about': never
  'pages/user/settings/analytics-debug': never
  'pages/user/settings/change-phone': never
  'pages/user/settings/password': never
  'pages/user/settings/password-edit': never
  'pages/user/settings/reset-password': never
  'pages/user/settings/intro': never
  'pages/user/settings/agreement': never
  'pages/user/settings/privacy': never
  'pages/keyday-v3/create/index': 'categoryId' | 'categorySource' | 'isPrivate'
  'pages/keyday-v3/edit/index':
    'id' | 'categoryId' | 'categorySource' | 'isPrivate' | 'timeDirection' | 'text'
  'pages/keyday-v3/detail/index': 'id' | 'isInherit' | 'timeDirection'
  'pages/vault/edit/index': 'id' | 'folder_id' | 'folder_name' | 'entry_type'
  'pages/vault/detail/index': 'id'
  'pages/vault/file-preview': 'name' | 'url'
  'pages/vault/export-preview': 'name' | 'url'
  'pages/location-select/index': 'locationData'
  'pages/search/index': 'type' | 'year' | 'month'
  'pages/search-community/index': 'tab' | 'keyword'
  'pages/vault/forgot-password': never
  'pages/common/picker': never
  'pages/story-feed-detail/index': 'id' | 'hideComment' | 'hideMore' | 'type'
  'pages/community-story-detail/index': 'id' | 'anchor'
  'pages/like-list/index': 'id'
  'pages/story-topic-more/index': never
  'pages/search-community/user-recommend/index': 'keyword'
  'pages/story-city-select/index': 'currentCity'
  'pages/story-topic-list/index': 'topicId' | 'isFollowed' | 'topic'
  'pages/common/notification': never
  'pages/highlight-story/index': never
  'pages/mesaage/index': never
  'pages/moment-editor/index': 'id' | 'isPublic' | 'hasTopics' | 'entryMode' | 'topic' | 'tagId'
  'pages/story-selector/index': never
  'pages/examples/index': never
  'pages/examples/bugly/index': never
  'pages/examples/rich-text/index': never
  'pages/examples/animation-view-demo': never
  'pages/examples/media-sort/index': never
  'pages/inherit-open/index': never
  'pages/inherit-protocol/index': 'hideBottomBar'
  'pages/inherit-set-inheritor/index': 'mode'
  'pages/inherit-select-range/index': never
  'pages/inherit-verify/index': 'code'
  'pages/inherit-home/index': 'range'
  'pages/inherit-story/index': never
  'pages/inherit-key-day/index': never
  'pages/inherit-safe/index': never
}

/**
 * A route has no leading slash, an address has one: 'pages/search/index' is opened as
 * '/pages/search/index'.
 */
export type Route = keyof PageQueries
/** The address of a page, with or without a query. */
export type PageUrl = `/${Route}` | `/${Route}?${string}`

/**
 * Whatever goes in arrives as text. `false` becomes 'false', which is truthy, so the page must
 * compare the text and not test the value itself.
 */
type Value = string | number | boolean | undefined

/** Builds an address: `pageUrl('pages/login/code', { phone })`. Empty values are left out. */
export function pageUrl<R extends Route>(route: R, query: Partial<Record<PageQueries[R], Value>>): PageUrl {
  // Only undefined and the empty string are dropped; 0 and false stay. `{ type: '', year: 2024,
  // month: 0 }` for the search page gives '/pages/search/index?year=2024&month=0'. The page
  // therefore can't tell an empty value from a missing one.
  const entries = (Object.entries(query) as [string, Value][]).filter(
    ([, value]) => value !== undefined && value !== '',
  )
  // Encoding keeps a value such as 'a&b' in one piece, as 'a%26b'. The keys are plain names from
  // `PageQueries` and need none. The `!` is there because the filter above doesn't narrow the type
  // of the pairs.
  const pairs = entries.map(([key, value]) => `${key}=${encodeURIComponent(value!)}`)
  // No bare '?' is left behind when all values were empty. The guard compares addresses as text,
  // so this one equals the plain address of the page.
  return pairs.length ? `/${route}?${pairs.join('&')}` : `/${route}`
}

/** Called once before the page mounts, with the decoded query. */
export function onPageLoad<R extends Route>(
  _route: R,
  call: (query: Partial<Record<PageQueries[R], string>>) => void,
): void {
  onLoad((query) => {
    // Only the values are decoded, as `pageUrl` encodes only them.
    const entries = Object.entries(query).map(([key, value]) => [key, safeDecode(value)])
    // The cast checks nothing: an address written by hand may carry other parameters or lack some,
    // which is why each is optional for the page.
    call(Object.fromEntries(entries) as Partial<Record<PageQueries[R], string>>)
  })
}
