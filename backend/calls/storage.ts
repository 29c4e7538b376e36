/*
 * Hands out storage credentials, and signed addresses for objects that the caller may see.
 */
import type { StorageCalls } from '../../contract/device'
import { call, type Handlers } from './call'
import { flag, id } from './forms'
import { isShared, newCredential, objectAt, signedAddress } from './objects'
import { notFound } from './refusal'
import { requireVault } from './rights'

export const storage: Handlers<StorageCalls> = {
  'tos/tmp_key': call({ is_kms: flag }, ({ is_kms }, caller) => newCredential(caller, is_kms)),

  'tos/object/pre_signed_url': call({ url: id }, ({ url }, caller) => {
    const { backend, owner, isHeir } = caller
    const object = objectAt(backend, url)
    // Missing, foreign and unshared objects get the same answer, so it doesn't tell which it was.
    if (object?.owner !== owner.id || (isHeir && !isShared(backend, object))) throw notFound()
    // An heir needs no vault token here: isShared has already decided for him.
    if (object.is_vault && !isHeir) requireVault(caller)
    return { pre_signed_url: signedAddress(backend, url) }
  }),
}
