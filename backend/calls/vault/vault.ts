import { SMS_CODE_TYPE } from '../../../contract/session'
import { arrange, inOrder } from '../../records/arranged'
import type { StoredFolder, Vault } from '../../records/records'
import { hashOf, hashPassword, isPassword, newId, newToken } from '../../records/secrets'
import type { State } from '../../records/state'
import { pairId } from '../../records/table'
import { call, type Caller } from '../call'
import { type Form, id, list, text, wording } from '../forms'
import { refuse } from '../refusal'
import { checkToken, giveToken, takeCode } from '../session/codes'

const WRONG_TRIES = 3
const LOCK_TIME = 300
const TOKEN_LIFE = 2 * 3600

const password: Form<string> = (value) =>
  /^\d{6}$/.test(text(value)) ? text(value) : refuse('请输入六位数字密码')

/** A new password ends the lock, and whatever the old one had opened. */
function setPassword({ state, user }: Caller, password: string): void {
  state.vaults.add({ id: user.id, password_hash: hashPassword(password), wrong_tries: 0, locked_until: 0 })
  for (const { id, owner } of state.vaultTokens.values()) if (owner === user.id) state.vaultTokens.delete(id)
}

/** How a lock is told; without one nothing. */
const lockOf = ({ locked_until }: Vault, now: number) =>
  locked_until > now ? { is_lock: true, unlock_at: locked_until } : undefined

/** In the owner's order. Everybody has the default folder. */
export function foldersOf({ folders }: State, owner: string): StoredFolder[] {
  const id = pairId(owner, 'folder')
  folders.mark({ id, owner, name: '默认', is_default: true, place: 0, is_inherit: false }, true)
  return inOrder(folders.filter((folder) => folder.owner === owner))
}

export const defaultFolder = (state: State, owner: string): StoredFolder =>
  foldersOf(state, owner).find(({ is_default }) => is_default)!

const changeable = (caller: Caller, id: string): StoredFolder => {
  const folder = caller.own(caller.state.folders, id)
  return folder.is_default ? refuse('默认文件夹不能修改') : folder
}

export const vault = [
  call('safe_box/status', {}, (_, { state, user, now }) => {
    const vault = state.vaults.get(user.id)
    const lock = vault && lockOf(vault, now)
    return { is_set_password: Boolean(vault), is_lock: false, unlock_at: '', ...lock }
  }),

  call('safe_box/password/set', { password }, ({ password }, caller) => {
    if (caller.state.vaults.has(caller.user.id)) refuse('已设置过密码，请通过忘记密码重置')
    setPassword(caller, password)
  }),

  call('safe_box/open', { password }, ({ password }, { state, user, session, now }) => {
    const vault = state.vaults.get(user.id) ?? refuse('请先设置密码')
    const lock = lockOf(vault, now)
    if (lock) return lock
    if (isPassword(password, vault.password_hash)) {
      const token = newToken()
      const expires_at = now + TOKEN_LIFE
      state.vaultTokens.add({ id: hashOf(token), owner: user.id, session: session!.id, expires_at })
      state.vaults.change(user.id, { wrong_tries: 0 })
      return { safe_box_token: token }
    }
    const wrong_tries = vault.wrong_tries + 1
    if (wrong_tries < WRONG_TRIES) {
      state.vaults.change(user.id, { wrong_tries })
      refuse(`密码错误，还可尝试${WRONG_TRIES - wrong_tries}次`)
    }
    return lockOf(state.vaults.change(user.id, { wrong_tries: 0, locked_until: now + LOCK_TIME }), now)!
  }),

  call('safe_box/password/reset/verify', { code: text }, ({ code }, caller) => {
    const { id: owner, phone: to } = caller.user
    takeCode(caller, { way: 'sms', to, type: SMS_CODE_TYPE.RESET_SAFE_BOX_PASSWORD, owner }, code)
    return { token: giveToken(caller, 'vault') }
  }),

  call('safe_box/password/reset', { password, token: text }, ({ password, token }, caller) => {
    checkToken(caller, token, 'vault').spend()
    setPassword(caller, password)
  }),

  call('safe_box/folders', {}, (_, { state, owner, isHeir }) => ({
    folders: foldersOf(state, owner.id)
      .filter(({ is_inherit }) => !isHeir || is_inherit)
      .map(({ id, name, is_default }) => ({ id, name, is_default })),
  })),

  call('safe_box/folder/create', { name: wording('文件夹名称', 10) }, ({ name }, { state, user, now }) => {
    state.folders.add({
      id: newId(),
      owner: user.id,
      name,
      is_default: false,
      place: now,
      is_inherit: false,
    })
  }),

  call('safe_box/folder/update', { id, name: wording('文件夹名称', 10) }, ({ id, name }, caller) => {
    caller.state.folders.change(changeable(caller, id).id, { name })
  }),

  call('safe_box/folder/delete', { id }, ({ id }, caller) => {
    const { state, user } = caller
    state.folders.delete(changeable(caller, id).id)
    const { id: home } = defaultFolder(state, user.id)
    for (const item of state.vaultItems.filter(({ folder }) => folder === id))
      state.vaultItems.change(item.id, { folder: home, is_withheld: true })
  }),

  call('safe_box/folders/drag_sort', { folder_ids: list(id) }, ({ folder_ids }, { state, user }) =>
    arrange(state.folders, foldersOf(state, user.id), folder_ids),
  ),
]
