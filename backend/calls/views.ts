/** How stored records look to a caller. What several families show is put together here. */
import type { Author, Moment, MomentTag } from '../../contract/moments'
import { DISPLAY_TYPE, type DisplayProfile, type RelationFlags, type SmallUser } from '../../contract/profile'
import type { Topic } from '../../contract/topics'
import type { Account, Arranged, StoredMoment, StoredTopic } from '../records/records'
import type { State } from '../records/state'
import { pairId } from '../records/table'
import type { Caller } from './call'
import { local } from './local-time'

/** A record of the contract with all its fields: a new one doesn't compile until its view answers it. */
export type Whole<Record> = { [Field in keyof Required<Record>]: Record[Field] }

/** Complete numbers are for their owner only. */
const maskPhone = (phone: string) => phone.replace(/^(\d{3})\d{4}(\d{4})$/, '$1****$2')

/** Where the user was last, as widely as a network address tells it: "广东". */
export const ipLocation = ({ current_location }: Account) =>
  (current_location?.province ?? '').replace(/(省|市|(壮族|回族|维吾尔)?自治区|特别行政区)$/, '')

/** A municipality is its own city. The app leaves the "市" out. */
export const cityOf = (location?: { city?: string; province?: string }) =>
  (location?.city || location?.province || '').replace(/市$/, '')

export const smallUser = ({ id, username, avatar }: Account): Whole<SmallUser> => ({ id, username, avatar })

function displayProfiles(account: Account): DisplayProfile[] {
  const { schools, current_company, occupation, hobbies, location } = account
  const { province, city, district } = location
  const texts = {
    [DISPLAY_TYPE.SCHOOL]: schools[0]?.name,
    [DISPLAY_TYPE.COMPANY]: [current_company.name, current_company.title].filter(Boolean).join('·'),
    [DISPLAY_TYPE.OCCUPATION]: occupation,
    [DISPLAY_TYPE.HOBBIES]: hobbies.length ? `爱好:${hobbies.join(' ')}` : '',
    [DISPLAY_TYPE.HOMETOWN]: [province, city, district].filter(Boolean).join('-'),
  }
  return account.display_types
    .map((display_type) => ({ display_type, display_text: texts[display_type] }))
    .filter(({ display_text }) => display_text)
}

export const author = (account: Account): Whole<Author> => ({
  ...smallUser(account),
  phone: maskPhone(account.phone),
  desc: account.desc,
  gender: account.gender,
  is_real_name: Boolean(account.real_name),
  display_profiles: displayProfiles(account),
})

export function relation(state: State, caller: Account, other: Account): Whole<RelationFlags> {
  const is_follow = state.follows.has(pairId(caller.id, other.id))
  const is_fan = state.follows.has(pairId(other.id, caller.id))
  return { is_follow, is_fan, is_mutual: is_follow && is_fan }
}

export const tagView = ({ id, name, is_inherit }: Arranged): MomentTag => ({ id, name, is_inherit })

/** How many stories each topic has, and when somebody else has published the last one. */
function countStories({ state, user }: Caller) {
  const counts = new Map(state.topics.values().map(({ id }) => [id, { moment_count: 0, newest: 0 }]))
  for (const { owner, is_public, topics, published_at } of state.moments.values())
    for (const { id } of state.topics.pick(new Set(is_public ? topics : []))) {
      const count = counts.get(id)!
      count.moment_count++
      if (owner !== user.id) count.newest = Math.max(count.newest, published_at)
    }
  return counts
}

/** Counted once a call: a search may answer thousands of moments, each with its topics. */
const storyCounts = new WeakMap<Caller, ReturnType<typeof countStories>>()

export function topicView(caller: Caller, topic: StoredTopic): Whole<Topic> {
  const counts = storyCounts.get(caller) ?? countStories(caller)
  storyCounts.set(caller, counts)
  const { moment_count, newest } = counts.get(topic.id)!
  const follow = caller.state.topicFollows.get(pairId(caller.user.id, topic.id))
  return {
    ...topic,
    moment_count,
    is_follow: Boolean(follow),
    has_new: Boolean(follow && newest > follow.seen_at),
  }
}

const SUMMARY = { from: 150, upTo: 100 }

/** Long texts are summed up by their first whole sentences. */
function summaryOf(content: string): string {
  if (content.length <= SUMMARY.from) return ''
  return new RegExp(`^.{0,${SUMMARY.upTo - 1}}[。！？]`, 's').exec(content)?.[0] ?? ''
}

function publishedText(published: number, now: number): string {
  const isThisYear = local(published).year() === local(now).year()
  return local(published).format(isThisYear ? 'MM-DD HH:mm' : 'YYYY-MM-DD')
}

/** Tags are the owner's own order: only he sees them, and his heirs those that he shares. */
export function momentView(caller: Caller, moment: StoredMoment): Whole<Moment> {
  const { state, user, isHeir, now } = caller
  const owner = state.accounts.get(moment.owner)!
  const tags = moment.owner === caller.owner.id ? state.tags.pick(moment.tags) : []
  const { id, title, content, media, location, is_public, is_featured, created_at, published_at } = moment
  return {
    id,
    title,
    content,
    is_plain_content: moment.is_plain_content,
    ai_summary: summaryOf(content),
    init_has_media: moment.init_has_media,
    media,
    location,
    tags: tags.filter(({ is_inherit }) => is_inherit || !isHeir).map(tagView),
    topics: state.topics.pick(moment.topics).map((topic) => topicView(caller, topic)),
    user: author(owner),
    ...relation(state, user, owner),
    is_public,
    is_featured,
    like_count: state.likes.naming(id).length,
    comment_count: state.comments.naming(id).length,
    collect_count: state.collections.naming(id).length,
    read_count: moment.read_count,
    is_like: state.likes.has(pairId(user.id, id)),
    is_collect: state.collections.has(pairId(user.id, id)),
    created_at: Math.floor(created_at),
    published_at: Math.floor(published_at),
    published_at_text: publishedText(published_at, now),
    moment_time: moment.moment_time,
  }
}
