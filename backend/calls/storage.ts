import { call } from './call'
import { flag, id } from './forms'
import { isShared, newCredential, objectAt, signedAddress } from './objects'
import { notFound } from './refusal'
import { requireVault } from './rights'

export const storage = [
  call('tos/tmp_key', { is_kms: flag }, ({ is_kms }, caller) => newCredential(caller, is_kms)),

  call('tos/object/pre_signed_url', { url: id }, ({ url }, caller) => {
    const { backend, owner, isHeir } = caller
    const object = objectAt(backend, url)
    if (object?.owner !== owner.id || (isHeir && !isShared(backend, object))) throw notFound()
    if (object.is_vault && !isHeir) requireVault(caller)
    return { pre_signed_url: signedAddress(backend, url) }
  }),
]
