import type * as Wire from '@contract/moments'
import type { UserRelation as UserRelationAnswer, UserRelationType } from '@contract/people'
import type { DisplayProfile, RelationFlags } from '@contract/profile'
import { bus } from '@/kit/bus'
import { type FieldsOf, flag, listOf, number, record, text } from './answers'
import { guardedNavigateTo, pageUrl } from './navigation'
import { call, type CallOptions } from './request'
import { toastHelper } from './toast'

declare module '@/kit/bus' {
  interface BusEvents {
    userFollowChanged: { userId: string; isFollowed: boolean }
    /** The service has agreed: its stories of followed people are others now. */
    userFollowSaved: void
  }
}

/** How the user and the shown person stand to each other. */
export const relationFlags = {
  is_follow: flag,
  is_fan: flag,
  is_mutual: flag,
} satisfies FieldsOf<RelationFlags>

/** A person after the user has followed him, or not any more. */
export const withFollow = <Person extends { is_fan: boolean }>(person: Person, isFollowed: boolean) => ({
  ...{ ...person, is_follow: isFollowed, is_mutual: isFollowed && person.is_fan },
})

const readDisplayProfile = record({
  display_type: number,
  display_text: text,
} satisfies FieldsOf<DisplayProfile>)

/** What a person shows beside the name. Those without a text are left out. */
export const readDisplayProfiles = (value: unknown) =>
  listOf(readDisplayProfile)(value).filter(({ display_text }) => display_text)

export const readAuthor = record({
  ...{ id: text, username: text, avatar: text, phone: text, desc: text },
  ...{ gender: number, is_real_name: flag, display_profiles: readDisplayProfiles },
} satisfies FieldsOf<Wire.Author>)
export type Author = ReturnType<typeof readAuthor>

export function openPersonalHome(userId: string): void {
  if (userId) guardedNavigateTo({ url: pageUrl('pages/user/personal-home/index', { user_id: userId }) })
}

const followUser = (follow_user_id: string, is_follow: boolean) =>
  call('user/follow', { follow_user_id, is_follow }, { isShowToast: true, retry: true })

const runningFollows = new Set<string>()

/** Follows a person, or no longer. All pages show it at once, and take it back if the service refuses. */
export async function changeFollow(userId: string, isFollowed: boolean): Promise<void> {
  if (!userId || runningFollows.has(userId)) return
  runningFollows.add(userId)
  bus.emit('userFollowChanged', { userId, isFollowed })
  const [error] = await followUser(userId, isFollowed)
  runningFollows.delete(userId)
  if (error) return bus.emit('userFollowChanged', { userId, isFollowed: !isFollowed })
  bus.emit('userFollowSaved')
  toastHelper.showToast({ title: isFollowed ? '关注成功' : '已取消关注', mask: false })
}

const readRelation = record({
  ...relationFlags,
  user: record({ id: text, username: text, avatar: text, desc: text }),
} satisfies FieldsOf<UserRelationAnswer>)
export type UserRelation = ReturnType<typeof readRelation>

export const fetchRelations = (
  request: { type: UserRelationType; keyword: string; limit: number; cursor: string },
  options: CallOptions,
) => call('user/relations', request, options, record({ relations: listOf(readRelation), next_cursor: text }))
