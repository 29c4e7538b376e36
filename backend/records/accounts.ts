import { KEY_DAY_CATEGORY_TYPE } from '../../contract/key-days'
import { blankAccount, blankCategory, blankFolder } from './blanks'
import type { Account } from './records'
import { newId } from './secrets'
import type { State } from './state'
import { pairId } from './table'

const CATEGORIES = [
  { name: '将至', type: KEY_DAY_CATEGORY_TYPE.UPCOMING },
  { name: '往昔', type: KEY_DAY_CATEGORY_TYPE.PAST },
]

export const defaultFolderId = (owner: string) => pairId(owner, 'folder')

/** What everybody has: two categories that fill themselves, and a folder for what is put into none. */
export function addBuiltIns({ categories, folders }: State, owner: string): void {
  CATEGORIES.forEach(({ name, type }, index) => {
    const position = index - CATEGORIES.length
    categories.mark({ ...blankCategory, id: pairId(owner, name), owner, name, type, position }, true)
  })
  folders.mark({ ...blankFolder, id: defaultFolderId(owner), owner, name: '默认', is_default: true }, true)
}

/** Registers a phone number. */
export function addAccount(
  state: State,
  phone: string,
  now: number,
  details: Partial<Account> = {},
): Readonly<Account> {
  const account = state.accounts.add({
    ...blankAccount,
    id: newId(),
    phone,
    username: `用户${phone.slice(-4)}`,
    created_at: now,
    seen: { fans: now, follow_feed: now, notifications: now },
    ...details,
  })
  addBuiltIns(state, account.id)
  return account
}
