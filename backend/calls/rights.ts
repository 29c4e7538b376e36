/** Who may make which call. Every call passes through `admit` before anything is done. */
import type { Path, RequestOf } from '../../contract/calls'
import { REASON } from '../../contract/envelope'
import type { Backend } from '../records/backend'
import { hashOf } from '../records/secrets'
import { Caller } from './call'
import { Refusal, signedOut, unverified } from './refusal'
import { sessionOf } from './session/sessions'

/** What is special about a call. All others are for signed-in users, and about what is their own. */
interface Special<P extends Path = Path> {
  /** Needs no signed-in user. */
  isOpen?: true
  /** Needs the token of the opened vault too. */
  isInVault?: true
  /** Under an inherit token it shows what its owner shares, or is refused. All others then work as without one. */
  forHeirs?: 'shared' | 'refused'
  /** Only verified people may speak in public and follow others. */
  needsRealName?(request: Partial<RequestOf<P>>): boolean | undefined
  /**
   * A full disk doesn't fail it. What it changes is what somebody has seen, read or searched, his tokens, without which
   * he could read nothing, and his wrong tries.
   */
  mayWait?: true
}

const SPECIAL: { [P in Path]?: Special<P> } = {
  'server/public_key': { isOpen: true },
  'token/refresh': { isOpen: true, mayWait: true },
  'sms/code/send': { isOpen: true },
  'mobile/login': { isOpen: true },
  'mobile/quick_login': { isOpen: true },
  'event/report': { isOpen: true },
  site_notifications: { mayWait: true },

  moments: { forHeirs: 'shared', mayWait: true },
  moment: { forHeirs: 'shared', mayWait: true },
  'moment/comments': { forHeirs: 'shared' },
  'moment/likes': { forHeirs: 'shared' },
  'moment/tags': { forHeirs: 'shared' },
  'moment/save': { forHeirs: 'refused', needsRealName: ({ is_public }) => is_public },
  'moment/is_public/update': { forHeirs: 'refused', needsRealName: ({ is_public }) => is_public },
  'moment/is_featured/update': { forHeirs: 'refused' },
  'moment/delete': { forHeirs: 'refused' },
  'moment/tag/save': { forHeirs: 'refused' },
  'moment/tag/delete': { forHeirs: 'refused' },
  'moment/tags/sort': { forHeirs: 'refused' },
  'moment/comment/create': { needsRealName: () => true },
  'moment/comment/reply': { needsRealName: () => true },
  'moment/notifications': { mayWait: true },

  'user/follow': { needsRealName: ({ is_follow }) => is_follow },
  'user/relations': { mayWait: true },
  topics: { mayWait: true },
  'community/search': { mayWait: true },
  'search/site/keyword': { mayWait: true },

  'key_days/list': { forHeirs: 'shared' },
  'key_days/info': { forHeirs: 'shared' },
  'key_days/without/confirm': { forHeirs: 'shared' },
  'key_day/categories': { forHeirs: 'shared' },
  'key_day/publish': { forHeirs: 'refused' },
  'key_day/update': { forHeirs: 'refused' },
  'key_day/delete': { forHeirs: 'refused' },
  'key_day/confirm_or_cancel': { forHeirs: 'refused' },
  'key_day/is_pin/update': { forHeirs: 'refused' },
  'key_day/is_private/update': { forHeirs: 'refused' },
  'key_day/category/move': { forHeirs: 'refused' },
  'key_day/category/save': { forHeirs: 'refused' },
  'key_day/category/delete': { forHeirs: 'refused' },
  'key_day/categories/sort': { forHeirs: 'refused' },

  'safe_box/status': { forHeirs: 'refused' },
  'safe_box/password/set': { forHeirs: 'refused' },
  'safe_box/password/reset/verify': { forHeirs: 'refused' },
  'safe_box/password/reset': { forHeirs: 'refused' },
  'safe_box/open': { forHeirs: 'refused', mayWait: true },
  'safe_box/folders': { isInVault: true, forHeirs: 'shared' },
  'safe_box/folder/create': { isInVault: true, forHeirs: 'refused' },
  'safe_box/folder/update': { isInVault: true, forHeirs: 'refused' },
  'safe_box/folder/delete': { isInVault: true, forHeirs: 'refused' },
  'safe_box/folders/drag_sort': { isInVault: true, forHeirs: 'refused' },
  'safe_box/files': { isInVault: true, forHeirs: 'shared' },
  'safe_box/file/info': { isInVault: true, forHeirs: 'shared' },
  'safe_box/file/save': { isInVault: true, forHeirs: 'refused' },
  'safe_box/file/folder/update': { isInVault: true, forHeirs: 'refused' },
  'safe_box/file/delete': { isInVault: true, forHeirs: 'refused' },
  'safe_box/file/attachment/add': { forHeirs: 'refused' },
  'tos/object/pre_signed_url': { forHeirs: 'shared' },
}

export const specialOf = (path: Path): Special => SPECIAL[path] ?? {}

/** Comes before the request's form is looked at, so `content` may be anything. */
export function admit(backend: Backend, path: Path, content: unknown, headers: Headers): Caller {
  const request = (content ?? {}) as Partial<RequestOf<Path>>
  const { isOpen, isInVault, forHeirs, needsRealName } = specialOf(path)
  const session = sessionOf(backend, headers.get('authorization') ?? '')
  if (!session && !isOpen) throw signedOut()

  const inheritToken = headers.get('inherit-token')
  const grant = inheritToken ? backend.state.grants.get(hashOf(inheritToken)) : undefined
  const testator =
    grant && grant.user === session?.owner ? backend.state.accounts.get(grant.owner) : undefined
  // A list of moments that names its kind is a list of the community, or the caller's own.
  const isOwnList = path === 'moments' && (request as RequestOf<'moments'>).biz !== undefined
  const isHeir = Boolean(inheritToken) && forHeirs === 'shared' && !isOwnList
  if (inheritToken && (isHeir || forHeirs === 'refused')) {
    if (!testator) throw new Refusal(403, '继承授权已失效', REASON.INHERIT_TOKEN_INVALID)
    if (!isHeir) throw new Refusal(403, '继承模式下只能查看', REASON.INHERIT_READ_ONLY)
  }

  const caller = new Caller(backend, headers, session, testator, isHeir)
  if (isInVault && !isHeir) requireVault(caller)
  if (needsRealName?.(request) && !caller.user.real_name) throw unverified()
  return caller
}

/** For calls of which only some touch the vault; the others stand in the table above. */
export function requireVault(caller: Caller): void {
  if (!caller.vaultToken) throw new Refusal(403, '保险柜已锁定，请重新验证', REASON.SAFE_BOX_TOKEN_INVALID)
}
