/** Who may make which call. Every call passes through `admit` before anything is done. */
import type { Path, RequestOf } from '../../contract/calls'
import { REASON } from '../../contract/envelope'
import type { Backend } from '../records/backend'
import { hashOf } from '../records/secrets'
import { Caller } from './call'
import { Refusal, signedOut, unverified } from './refusal'
import { sessionOf } from './session/sessions'

/** All other calls need a signed-in user. */
const WITHOUT_SESSION = new Set<Path>([
  'server/public_key',
  'token/refresh',
  'sms/code/send',
  'mobile/login',
  'mobile/quick_login',
  'event/report',
])

/** These also need the token of the opened vault. */
const IN_VAULT = new Set<Path>([
  'safe_box/folders',
  'safe_box/folder/create',
  'safe_box/folder/update',
  'safe_box/folder/delete',
  'safe_box/folders/drag_sort',
  'safe_box/files',
  'safe_box/file/info',
  'safe_box/file/save',
  'safe_box/file/folder/update',
  'safe_box/file/delete',
])

/** Under an inherit token these show what its owner shares, the vault included; all calls below are refused. */
const FOR_HEIRS = new Set<Path>([
  'moments',
  'moment',
  'moment/tags',
  'key_day/categories',
  'key_days/list',
  'key_days/info',
  'key_days/without/confirm',
  'safe_box/folders',
  'safe_box/files',
  'safe_box/file/info',
  'tos/object/pre_signed_url',
])

const NOT_FOR_HEIRS = new Set<Path>([
  'moment/save',
  'moment/delete',
  'moment/is_featured/update',
  'moment/is_public/update',
  'moment/tag/save',
  'moment/tag/delete',
  'moment/tags/sort',
  'key_day/publish',
  'key_day/update',
  'key_day/delete',
  'key_day/confirm_or_cancel',
  'key_day/is_pin/update',
  'key_day/is_private/update',
  'key_day/category/move',
  'key_day/category/save',
  'key_day/category/delete',
  'key_day/categories/sort',
  'safe_box/status',
  'safe_box/password/set',
  'safe_box/open',
  'safe_box/password/reset/verify',
  'safe_box/password/reset',
  'safe_box/folder/create',
  'safe_box/folder/update',
  'safe_box/folder/delete',
  'safe_box/folders/drag_sort',
  'safe_box/file/save',
  'safe_box/file/attachment/add',
  'safe_box/file/folder/update',
  'safe_box/file/delete',
])

/** The fields by which a right is told. */
type Asked = Partial<RequestOf<'moments'> & RequestOf<'moment/save'> & RequestOf<'user/follow'>>

/** What only verified people may do: speak in public, and follow others. */
const BY_REAL_NAME: { [P in Path]?: (request: Asked) => boolean | undefined } = {
  'moment/save': ({ is_public }) => is_public,
  'moment/is_public/update': ({ is_public }) => is_public,
  'moment/comment/create': () => true,
  'moment/comment/reply': () => true,
  'user/follow': ({ is_follow }) => is_follow,
}

/** Comes before the request's form is looked at, so `content` may be anything. */
export function admit(backend: Backend, path: Path, content: unknown, headers: Headers): Caller {
  const request: Asked = content ?? {}
  const session = sessionOf(backend, headers.get('authorization') ?? '')
  if (!session && !WITHOUT_SESSION.has(path)) throw signedOut()

  const inheritToken = headers.get('inherit-token')
  const grant = inheritToken ? backend.state.grants.get(hashOf(inheritToken)) : undefined
  const testator =
    grant && grant.user === session?.owner ? backend.state.accounts.get(grant.owner) : undefined
  // A list of moments that names its kind is a list of the community, or the caller's own.
  const isOwnList = path === 'moments' && request.biz !== undefined
  const isHeir = Boolean(inheritToken) && FOR_HEIRS.has(path) && !isOwnList
  if (inheritToken && (isHeir || NOT_FOR_HEIRS.has(path))) {
    if (!testator) throw new Refusal(403, '继承授权已失效', REASON.INHERIT_TOKEN_INVALID)
    if (!isHeir) throw new Refusal(403, '继承模式下只能查看', REASON.INHERIT_READ_ONLY)
  }

  const caller = new Caller(backend, headers, session, testator, isHeir)
  if (IN_VAULT.has(path) && !isHeir) requireVault(caller)
  if (BY_REAL_NAME[path]?.(request) && !caller.user.real_name) throw unverified()
  return caller
}

/** For calls of which only some touch the vault; the others stand in the table above. */
export function requireVault({ state, headers, user }: Caller): void {
  const token = state.vaultTokens.get(hashOf(headers.get('safe-box-token') ?? ''))
  if (token?.owner !== user.id)
    throw new Refusal(403, '保险柜已锁定，请重新验证', REASON.SAFE_BOX_TOKEN_INVALID)
}
