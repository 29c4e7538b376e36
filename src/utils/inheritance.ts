import type * as Wire from '@contract/inheritance'
import { EMAIL_CODE_TYPE } from '@contract/session'
import { type FieldsOf, flag, listOf, optional, record, text } from './answers'
import { call, type CallOptions, callToDelete } from './request'

/** For calls about the user's own data, also while he reads what somebody has left to him. */
export const OWN_DATA = { header: { 'Inherit-Token': '' } }

const readShareable = record({ id: text, name: text, is_inherit: flag })
/** A tag, a folder or a category that heirs can get. */
export type InheritRangeItem = ReturnType<typeof readShareable>

/** What the app doesn't know of an heir stays in the record and goes back with it. */
const readHeir = record({
  /** Missing in one that isn't saved yet. */
  id: optional(text),
  ...{ username: text, phone: text, email: text, avatar: text },
  ...{ tags: listOf(readShareable), safe_box_folders: listOf(readShareable) },
  categories: listOf(readShareable),
} satisfies FieldsOf<Wire.Heir>)
export type Heir = ReturnType<typeof readHeir>
/** Phones write the first letter large. */
export const cleanEmail = (email: string): string => email.trim().toLowerCase()

export const newHeir = (): Heir => readHeir()

export const fetchHeirs = (options: CallOptions) =>
  call('account/inherit', {}, options, ({ heirs }) => listOf(readHeir)(heirs))

/** Creates those without an id. Others that aren't in the list stay. */
export const saveHeirs = (heirs: Heir[]) =>
  call('account/inherit/heir/save', { heirs }, { isShowToast: true })

/** Returns whether he is gone. */
export const deleteHeir = (id: string) => callToDelete('account/inherit/delete', { ids: [id] })

/** What all heirs get, by ids. */
export const updateInheritRange = (range: {
  tags: string[]
  safe_box_folders: string[]
  key_day_categories: string[]
}) => call('account/inherit/content/update', range, { isShowToast: true })

/** Deletes the heirs and what they would get. */
export const disableInheritance = () =>
  call('account/inherit/is_enable/update', { is_enable: false }, { isShowToast: true })

/** Whose memories a code opens. */
export const checkInheritCode = (token: string) =>
  call('account/inherit/token/check', { token }, { isShowToast: false }, record({ name: text, avatar: text }))

const readAccess = record({
  ...{ access_token: text, event_types: listOf(text) },
} satisfies FieldsOf<Wire.InheritAccess>)

export const sendInheritEmailCode = (email: string) =>
  call('email/code/send', { email, type: EMAIL_CODE_TYPE.INHERIT }, { isShowToast: true })

/** Proves that the user is the heir for whom the code was made. Without a token in the answer he isn't. */
export const bindInheritance = (proof: {
  token: string
  account: string
  code: string
  type: Wire.AccountType
}) => call('account/inherit/bind', proof, { isShowToast: true }, readAccess)

/** Lets an heir in to what an owner has left. `id` is that of the relation. */
export const fetchInheritAuthToken = (id: string) =>
  call('account/inherit/auth/token', { id }, { isShowToast: true }, readAccess)
