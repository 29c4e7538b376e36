import { randomBytes } from 'node:crypto'
import {
  ACCOUNT_TYPE,
  type Heir,
  INHERIT_CODE_PREFIX,
  type InheritAccess,
  type InheritanceCalls,
} from '../../contract/inheritance'
import { EVENT_TYPE } from '../../contract/search'
import { EMAIL_CODE_TYPE, SMS_CODE_TYPE } from '../../contract/session'
import { defaultFolderId } from '../records/accounts'
import { arrangedBy } from '../records/arranged'
import type { HandOver, Sorted, StoredHeir } from '../records/records'
import { hashOf, newId, newToken } from '../records/secrets'
import { removeWithAll, type State } from '../records/state'
import { call, type Caller, type Handlers } from './call'
import { email, flag, type Form, id, list, oneOf, phone, record, text, wording } from './forms'
import { UNCATEGORISED } from './key-days/categories'
import { UNTAGGED } from './moments/tags'
import { notFound, refuse } from './refusal'
import { send, takeCode } from './session/codes'
import { tagView, type Whole } from './views'

const MOST_HEIRS = 3
const KINDS = [EVENT_TYPE.MOMENT, EVENT_TYPE.KEY_DAY, EVENT_TYPE.SAFE_BOX] as const

/** Offered while "无标签", "未分类" or "默认" is shared and holds what no heir saw before a deletion put it there. */
const DELETED = {
  TAGS: { id: 'deleted-tags', name: '已删标签', is_inherit: false },
  CATEGORIES: { id: 'deleted-categories', name: '已删分类', is_inherit: false },
  FOLDERS: { id: 'deleted-folders', name: '已删文件夹', is_inherit: false },
}

/** What an owner may share, by the kind under which an heir finds it. */
function shareable(state: State, owner: string) {
  const { shares_untagged, shares_uncategorised } = state.accounts.get(owner)!
  const isWithheld = (one: Sorted) => one.owner === owner && one.is_withheld
  const tags = arrangedBy(owner, state.tags).map(tagView)
  const categories = arrangedBy(owner, state.categories)
    .filter(({ type }) => !type)
    .map(tagView)
  const folders = arrangedBy(owner, state.folders).map(tagView)

  if (shares_untagged && state.moments.find((one) => isWithheld(one) && !one.tags.length))
    tags.push(DELETED.TAGS)
  if (shares_uncategorised && state.keyDays.find((one) => isWithheld(one) && !one.category))
    categories.push(DELETED.CATEGORIES)
  if (state.folders.get(defaultFolderId(owner))?.is_inherit && state.vaultItems.find(isWithheld))
    folders.push(DELETED.FOLDERS)
  return {
    [EVENT_TYPE.MOMENT]: [...tags, { ...UNTAGGED, is_inherit: shares_untagged }],
    [EVENT_TYPE.KEY_DAY]: [...categories, { ...UNCATEGORISED, is_inherit: shares_uncategorised }],
    [EVENT_TYPE.SAFE_BOX]: folders,
  }
}

/** Shares what is named, and nothing else that the owner has. */
function share(state: State, owner: string, ids: string[]): void {
  const range = Object.values(shareable(state, owner)).flat()
  for (const table of [state.tags, state.categories, state.folders])
    for (const { id = '' } of range) if (table.has(id)) table.change(id, { is_inherit: ids.includes(id) })
  state.accounts.change(owner, {
    shares_untagged: ids.includes(UNTAGGED.id),
    shares_uncategorised: ids.includes(UNCATEGORISED.id),
  })

  const places = [
    { place: UNTAGGED.id, deleted: DELETED.TAGS.id, table: state.moments },
    { place: UNCATEGORISED.id, deleted: DELETED.CATEGORIES.id, table: state.keyDays },
    { place: defaultFolderId(owner), deleted: DELETED.FOLDERS.id, table: state.vaultItems },
  ]
  const wasShared = (place: string) => range.some(({ id, is_inherit }) => id === place && is_inherit)
  // Whoever newly chooses a place shares all that lies there.
  for (const { place, deleted, table } of places)
    if (ids.includes(place) && (!wasShared(place) || ids.includes(deleted)))
      for (const { id } of table.filter((one) => one.owner === owner && one.is_withheld))
        table.change(id, { is_withheld: false })
}

const heirsOf = (state: State, owner: string) => state.heirs.filter((heir) => heir.owner === owner)

function heirView(state: State, { id, owner, username, phone, email, avatar }: StoredHeir): Whole<Heir> {
  const range = shareable(state, owner)
  return {
    id,
    username,
    phone,
    email,
    avatar,
    tags: range[EVENT_TYPE.MOMENT],
    safe_box_folders: range[EVENT_TYPE.SAFE_BOX],
    categories: range[EVENT_TYPE.KEY_DAY],
  }
}

const optional =
  (form: Form<string>): Form<string> =>
  (value) =>
    value ? form(value) : ''

const heir = record({
  id: text,
  username: wording('姓名', 10),
  phone: optional(phone),
  email: optional(email),
  avatar: text,
})

/** Hands the owner's inheritance over: each heir is sent a code of his own. */
export function handOver(caller: Caller, owner: string) {
  const { state } = caller
  return heirsOf(state, owner).map(({ id, username, phone, email }) => {
    const secret = randomBytes(32).toString('hex')
    const code = INHERIT_CODE_PREFIX + secret
    const from = state.accounts.get(owner)!.username
    state.handOvers.add({ id: hashOf(secret), owner, heir: id, contact: phone || email })
    send(caller, {
      way: phone ? 'sms' : 'email',
      to: phone || email,
      code,
      text: `【Mivra】${from}把一份记忆留给了你。复制这段口令并打开Mivra查看：${code}`,
    })
    return { username, code }
  })
}

/** A code that the user may still use: nobody has, or he himself. */
function handOverBy({ state, user }: Caller, token: string): HandOver {
  const found = state.handOvers.get(hashOf(token))
  return found && [undefined, user.id].includes(found.user) ? found : refuse('口令已失效或不正确')
}

/** Lets the user in to what the owner shares. */
function grant({ state, user }: Caller, { owner, heir }: HandOver): InheritAccess {
  const access_token = newToken()
  state.grants.add({ id: hashOf(access_token), owner, heir, user: user.id })
  const range = shareable(state, owner)
  return {
    access_token,
    event_types: KINDS.filter((kind) => range[kind].some(({ is_inherit }) => is_inherit)),
  }
}

export const inheritance: Handlers<InheritanceCalls> = {
  'account/inherit': call({}, (_, { state, user }) => ({
    heirs: heirsOf(state, user.id).map((heir) => heirView(state, heir)),
  })),

  'account/inherit/heir/save': call({ heirs: list(heir) }, ({ heirs }, caller) => {
    const { state, user } = caller
    const known = heirsOf(state, user.id)
    const saved = heirs.map((sent): StoredHeir => {
      if (!sent.phone && !sent.email) refuse('请填写手机号或邮箱')
      const isSame = ({ username, phone, email }: StoredHeir) =>
        username === sent.username && phone === sent.phone && email === sent.email
      const id = sent.id ? caller.own(state.heirs, sent.id).id : (known.find(isSame)?.id ?? newId())
      return { ...sent, id, owner: user.id }
    })
    const ids = new Set([...known, ...saved].map(({ id }) => id))
    if (ids.size > Math.max(known.length, MOST_HEIRS)) refuse(`最多设置${MOST_HEIRS}位继承人`)
    for (const heir of saved) {
      const before = known.find(({ id }) => id === heir.id)
      const has = (contact = '') => [heir.phone, heir.email.toLowerCase()].includes(contact.toLowerCase())
      const proofs = state.handOvers.filter((one) => one.heir === heir.id)
      const proved = proofs.length ? proofs.map(({ contact }) => contact) : [before?.phone || before?.email]
      // Another person: the one before keeps neither code nor access. His other contact may change.
      const isOther = before && !proved.every(has)
      if (isOther) removeWithAll(state, heir.id)
      state.heirs.add(isOther ? { ...heir, avatar: '' } : heir)
    }
  }),

  'account/inherit/delete': call({ ids: list(id) }, ({ ids }, caller) => {
    const { state } = caller
    for (const { id } of ids.map((id) => caller.own(state.heirs, id))) removeWithAll(state, id)
  }),

  'account/inherit/content/update': call(
    { tags: list(id), safe_box_folders: list(id), key_day_categories: list(id) },
    ({ tags, safe_box_folders, key_day_categories }, { state, user }) => {
      share(state, user.id, [...tags, ...safe_box_folders, ...key_day_categories])
    },
  ),

  'account/inherit/is_enable/update': call({ is_enable: flag }, ({ is_enable }, { state, user }) => {
    if (is_enable) return
    for (const { id } of heirsOf(state, user.id)) removeWithAll(state, id)
    share(state, user.id, [])
  }),

  'account/inherit/token/check': call({ token: text }, ({ token }, caller) => {
    const { username = '', avatar = '' } = caller.state.accounts.get(handOverBy(caller, token).owner) ?? {}
    return { name: username, avatar }
  }),

  'account/inherit/bind': call(
    { token: text, account: text, code: text, type: oneOf(ACCOUNT_TYPE) },
    ({ token, account, code, type }, caller) => {
      const { state, user } = caller
      const found = handOverBy(caller, token)
      const isByPhone = type === ACCOUNT_TYPE.PHONE
      const isNamed = ({ phone, email }: StoredHeir) =>
        account.toLowerCase() === (isByPhone ? phone : email.toLowerCase())
      const heir = (account && heirsOf(state, found.owner).find(isNamed)) || refuse('验证信息与继承人不符')
      takeCode(
        caller,
        isByPhone
          ? { way: 'sms', to: account, type: SMS_CODE_TYPE.INHERIT_PHONE_CHECK }
          : { way: 'email', to: account, type: EMAIL_CODE_TYPE.INHERIT },
        code,
      )
      // Whoever is an heir twice over still has one relation to the owner.
      const bound = state.handOvers.find(({ owner, user: by }) => owner === found.owner && by === user.id)
      // He may have been sent the code of another heir, who still needs it.
      const own = state.handOvers.find((one) => one.heir === heir.id && !one.user)
      return grant(
        caller,
        state.handOvers.change((bound ?? own ?? found).id, {
          user: user.id,
          heir: heir.id,
          contact: account,
        }),
      )
    },
  ),

  'account/inherit/auth/token': call({ id }, ({ id }, caller) => {
    const { state, user } = caller
    const bound = state.handOvers.find((one) => one.owner === id && one.user === user.id)
    if (!bound) throw notFound()
    return grant(caller, bound)
  }),
}
