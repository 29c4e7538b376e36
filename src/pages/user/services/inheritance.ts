import type { InheritAccess } from '@contract/inheritance'
import { type FieldsOf, listOf, record, text } from '@/utils/answers'
import { call } from '@/utils/request'

const readAccess = record({
  ...{ access_token: text, event_types: listOf(text) },
} satisfies FieldsOf<InheritAccess>)

/** Lets an heir in to what an owner has left. `id` is that of the relation. */
export const fetchInheritAuthToken = (id: string) =>
  call('account/inherit/auth/token', { id }, { isShowToast: true }, readAccess)
