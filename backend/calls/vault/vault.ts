/*
 * Guards the vault with a six-digit password and keeps its folders. Opening it checks the lock,
 * then the password, and answers a token whose hash is stored with its end; wrong tries are
 * counted in the vault's record until they lock it. A forgotten password is replaced in two steps:
 * a code sent by SMS buys a reset token, and that token is spent on the new password. Folders can
 * be renamed, deleted and sorted, but the default one is fixed, as it takes in the items of
 * deleted folders.
 */
import { SMS_CODE_TYPE } from '../../../contract/session'
import type { VaultCalls } from '../../../contract/vault'
import { defaultFolderId } from '../../records/accounts'
import { arrange, arrangedBy } from '../../records/arranged'
import { blankFolder } from '../../records/blanks'
import type { StoredFolder, Vault } from '../../records/records'
import { hashOf, hashPassword, isPassword, newId, newToken } from '../../records/secrets'
import { call, type Caller, type Handlers } from '../call'
import { type Form, id, list, text, wording } from '../forms'
import { isItemShared } from '../objects'
import { refuse } from '../refusal'
import { checkToken, giveToken, takeCode } from '../session/codes'

const WRONG_TRIES = 3
export const LOCK_TIME = 300
const TOKEN_LIFE = 2 * 3600

const password: Form<string> = (value) =>
  /^\d{6}$/.test(text(value)) ? text(value) : refuse('请输入六位数字密码')

/** A new password ends the lock, and whatever the old one had opened. */
function setPassword({ state, user }: Caller, password: string): void {
  // Replaces the whole record, so the count of wrong tries and the lock start again from zero.
  state.vaults.add({ id: user.id, password_hash: hashPassword(password), wrong_tries: 0, locked_until: 0 })
  for (const { id, owner } of state.vaultTokens.values()) if (owner === user.id) state.vaultTokens.delete(id)
}

/** How a lock is told; without one nothing. One that a wrong clock has put further ahead than a lock lasts is none. */
const lockOf = ({ locked_until }: Vault, now: number) =>
  locked_until > now && locked_until <= now + LOCK_TIME
    ? { is_lock: true, unlock_at: locked_until }
    : undefined

const changeable = (caller: Caller, id: string): StoredFolder => {
  const folder = caller.own(caller.state.folders, id)
  // The default folder has to stay: items of a deleted folder move there, and a save without a
  // folder falls back to it.
  return folder.is_default ? refuse('默认文件夹不能修改') : folder
}

export const vault: Handlers<VaultCalls> = {
  'safe_box/status': call({}, (_, { state, user, now }) => {
    const vault = state.vaults.get(user.id)
    const lock = vault && lockOf(vault, now)
    // The lock is spread last, so it overrides the two defaults before it; without a lock or a
    // vault they stand.
    return { is_set_password: Boolean(vault), is_lock: false, unlock_at: '', ...lock }
  }),

  'safe_box/password/set': call({ password }, ({ password }, caller) => {
    // This call works without a vault token, so it may only set a first password and never replace
    // one.
    if (caller.state.vaults.has(caller.user.id)) refuse('已设置过密码，请通过忘记密码重置')
    setPassword(caller, password)
  }),

  'safe_box/open': call({ password }, ({ password }, { state, user, session, now }) => {
    const vault = state.vaults.get(user.id) ?? refuse('请先设置密码')
    // Checked before the password: during a lock even the right one is not looked at, and further
    // tries neither count nor prolong it.
    const lock = lockOf(vault, now)
    if (lock) return lock
    if (isPassword(password, vault.password_hash)) {
      const token = newToken()
      const expires_at = now + TOKEN_LIFE
      // Only the hash is kept; the token itself exists just in this answer.
      state.vaultTokens.add({ id: hashOf(token), owner: user.id, session: session!.id, expires_at })
      // Only wrong tries in a row count towards the lock.
      state.vaults.change(user.id, { wrong_tries: 0 })
      return { safe_box_token: token }
    }
    const wrong_tries = vault.wrong_tries + 1
    if (wrong_tries < WRONG_TRIES) {
      // The count is stored before refuse ends the call. The first wrong try leaves 2, the second
      // leaves 1, and the third goes on to the lock.
      state.vaults.change(user.id, { wrong_tries })
      refuse(`密码错误，还可尝试${WRONG_TRIES - wrong_tries}次`)
    }
    // The count returns to 0, so three new tries are open after the lock. lockOf surely finds this
    // lock, as its end is exactly LOCK_TIME ahead, the furthest it accepts.
    return lockOf(state.vaults.change(user.id, { wrong_tries: 0, locked_until: now + LOCK_TIME }), now)!
  }),

  'safe_box/password/reset/verify': call({ code: text }, ({ code }, caller) => {
    const { id: owner, phone: to } = caller.user
    takeCode(caller, { way: 'sms', to, type: SMS_CODE_TYPE.RESET_SAFE_BOX_PASSWORD, owner }, code)
    return { token: giveToken(caller, 'vault') }
  }),

  'safe_box/password/reset': call({ password, token: text }, ({ password, token }, caller) => {
    // Spent before the password changes, so one token can't set two.
    checkToken(caller, token, 'vault').spend()
    setPassword(caller, password)
  }),

  'safe_box/folders': call({}, (_, { state, owner, isHeir }) => ({
    folders: arrangedBy(owner.id, state.folders)
      .filter(({ is_inherit }) => !isHeir || is_inherit)
      .map(({ id, name, is_default }) => ({ id, name, is_default })),
  })),

  'safe_box/folder/create': call({ name: wording('文件夹名称', 10) }, ({ name }, { state, user, now }) => {
    state.folders.add({ ...blankFolder, id: newId(), owner: user.id, name, position: now })
  }),

  'safe_box/folder/update': call({ id, name: wording('文件夹名称', 10) }, ({ id, name }, caller) => {
    caller.state.folders.change(changeable(caller, id).id, { name })
  }),

  'safe_box/folder/delete': call({ id }, ({ id }, caller) => {
    const { state, user } = caller
    // Called for its checks alone: the folder must be the user's own and not the default one.
    changeable(caller, id)
    const home = defaultFolderId(user.id)
    // Sharing is asked while the item is still in the old folder. An item that heirs could not see
    // is withheld, so it doesn't become visible by landing in a shared default folder. The folder
    // itself goes last, once nothing is in it.
    for (const item of state.vaultItems.filter(({ folder }) => folder === id))
      state.vaultItems.change(item.id, { folder: home, is_withheld: !isItemShared(state, item) })
    state.folders.delete(id)
  }),

  'safe_box/folders/drag_sort': call({ folder_ids: list(id) }, ({ folder_ids }, { state, user }) =>
    arrange(user.id, state.folders, folder_ids),
  ),
}
